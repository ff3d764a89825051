/*
 * Writes action sets as file content and reads them back from files or preferences, keeping only
 * what passes validation. Both ways in send their steps through `soundSteps`, which picks a reader
 * by the kind of step; a reader that returns null drops its step. Readers build new records from
 * known fields, so unknown fields disappear. Sets from a file get new ids and lose their
 * shortcuts, while stored sets keep both. Malformed entries are skipped silently; only content
 * that isn't an actions file throws.
 */
import { deepEqual } from '../../base/equal';
import { isFiniteNumber } from '../../base/numbers';
import { UserError } from '../../base/user-error';
import type { Needs } from '../../core/document/definitions';
import { newId } from '../../core/document/ids';
import type { Subtree } from '../../core/document/node';
import type { Preferences } from '../../core/document/preferences';
import { type EachEdits, eachEdits } from '../../editing/operations/change-each';
import { changedLook, type Look } from '../../editing/operations/paint-style-hooks';
import { DEFAULT_GRADIENT } from '../../engines/paint/gradient-edits';
import { checkRecords } from '../../files/format/check-records';
import { soundLook } from '../../files/format/check-styles';
import { soundTextStyle } from '../../files/format/check-text';
import { isFlag, isNumberList, isRecord, isText, type Raw } from '../../files/format/check-values';
import { readNeeds } from '../../files/libraries/library-needs';
import { isRecordableCommand } from '../../shell/commands/recordable-commands';
import { type Action, type ActionSet, type ActionStep, isPlainJson, type StyleStep } from './action-records';
import { defaultActionSets } from './default-actions';

/** The content of an actions file. */
export interface ActionsFile {
  format: 'tessary-actions';
  version: 1;
  sets: ActionSet[];
}

/**
 * The deep clone keeps the content apart from the live sets. Ids and shortcuts are written too; it
 * is `parseActionsFile` that leaves them behind.
 */
export function actionsFile(sets: readonly ActionSet[]): ActionsFile {
  return { format: 'tessary-actions', version: 1, sets: structuredClone([...sets]) };
}

/** Reads the sets of a file and gives them new ids. Invalid steps are dropped. */
export function parseActionsFile(value: unknown): ActionSet[] {
  if (!isRecord(value) || value.format !== 'tessary-actions' || !Array.isArray(value.sets))
    throw new UserError('This file does not contain Tessary actions.');
  // Commands starting with `generative.` are dropped only here, so stored sets may keep them. The
  // new step id is spread last to replace the one `soundSteps` has kept from the file.
  return value.sets.filter(isRecord).map(set => ({
    id: newId('set'),
    name: isText(set.name) ? set.name : 'Imported Set',
    actions: records(set.actions).map(action => ({
      id: newId('act'),
      name: isText(action.name) ? action.name : 'Action',
      ...(isText(action.color) && { color: action.color }),
      steps: soundSteps(action.steps)
        .filter(step => step.kind !== 'command' || !step.cmd.startsWith('generative.'))
        .map(step => ({ ...step, id: newId('st') })),
    })),
  }));
}

/** Returns the user's action sets, or the default ones if none are stored. */
export function loadActionSets(prefs: Preferences): ActionSet[] {
  const stored: unknown = prefs.get('actionSets');
  // Only a missing or malformed value gives the defaults. An empty list is returned as such, so a
  // user who has deleted all sets doesn't get them back.
  if (!Array.isArray(stored)) return defaultActionSets();
  return records(stored).map(set => ({
    id: isText(set.id) ? set.id : newId('set'),
    name: String(set.name ?? ''),
    actions: records(set.actions).map(
      (action): Action => ({
        id: isText(action.id) ? action.id : newId('act'),
        name: String(action.name ?? ''),
        ...(isText(action.color) && { color: action.color }),
        ...(isText(action.shortcut) && { shortcut: action.shortcut }),
        steps: soundSteps(action.steps),
      }),
    ),
  }));
}

/**
 * Makes missing or malformed lists empty, so callers can map the result without checks.
 */
const records = (value: unknown): Raw[] => (Array.isArray(value) ? value.filter(isRecord) : []);

/** Validates steps as strictly as artwork, since they may come from files or imported settings. */
function soundSteps(value: unknown): ActionStep[] {
  return records(value).flatMap(given => {
    // The own-property check keeps inherited names such as 'constructor' from being taken for a
    // reader.
    if (!isPlainJson(given) || !Object.hasOwn(READERS, String(given.kind))) return [];
    // Readers may return parts of what they get, so they get a clone and the result shares nothing
    // with the input.
    const own = READERS[given.kind as ActionStep['kind']](structuredClone(given));
    if (!own) return [];
    // A step is on unless `on` is exactly false, and modal only if `modal` is exactly true.
    const common = {
      id: isText(given.id) ? given.id : newId('st'),
      kind: given.kind,
      on: given.on !== false,
      modal: given.modal === true,
      ...(isText(given.label) && { label: given.label }),
    };
    // The reader's fields come last and win: an interactive command is modal whatever the input
    // says, and a command without a label is labeled with its id.
    return { ...common, ...own } as unknown as ActionStep;
  });
}

/** Reads the fields of each kind of step. Returns null if the step is invalid. */
const READERS: Record<ActionStep['kind'], (step: Raw) => Raw | null> = {
  command({ cmd, label, args = null, dialogs, interactive }) {
    // The same test of what may be recorded decides what may be loaded, so a file can't bring in
    // other commands.
    if (!isText(cmd) || !isRecordableCommand(cmd)) return null;
    return {
      cmd,
      label: isText(label) ? label : cmd,
      args,
      dialogs: records(dialogs).map(({ title, value }) => ({ title: String(title ?? ''), value })),
      ...(interactive === true && { interactive, modal: true }),
    };
  },
  style({ patch, time, needs, of }) {
    if (!isRecord(patch)) return null;
    // `soundPatch` treats an unknown name in `of` as a general look, and the field is then left
    // out below, so playback takes the same path as the validation.
    return {
      patch: soundPatch(patch, of as StyleStep['of']),
      ...(isFiniteNumber(time) && { time }),
      ...soundNeeds(needs),
      ...(isText(of) && Object.hasOwn(PATCHES, of) && { of }),
    };
  },
  transform({ m, d, copy, opts }) {
    // A matrix of four numbers and an offset of two; playback relies on both lengths.
    if (!isNumberList(m) || m.length !== 4 || !isNumberList(d) || d.length !== 2) return null;
    // Keeps only the flags among the options. Null stays null and means that there are none.
    const options = isRecord(opts) ? Object.entries(opts).filter(([, value]) => isFlag(value)) : null;
    return { m, d, copy: copy === true, opts: options && Object.fromEntries(options) };
  },
  stop: ({ message, canContinue }) => ({
    message: isText(message) ? message : '',
    canContinue: canContinue !== false,
  }),
  // An empty name is kept here; when played, the step finds no object and reports that.
  select: ({ name }) => ({ name: isText(name) ? name : '' }),
  path({ subs, needs }) {
    const sound = records(subs).flatMap(sub => soundSubtree(sub) ?? []);
    // Invalid subtrees are left out one by one; the step is dropped only when none remains.
    return sound.length ? { subs: sound, ...soundNeeds(needs) } : null;
  },
};

/** Steps may set only attributes of appearance, never the type or structure of an object. */
const soundAttributes = (patch: Raw): Raw => soundTextStyle({ attrs: patch }).attrs as Raw;
/**
 * Validates a patch by the `of` of its step. A new value of `of` needs an entry here and a branch
 * in `applyStyle`.
 */
const PATCHES: Record<NonNullable<StyleStep['of']>, (patch: Raw) => Raw> = {
  transparency: patch => ({
    ...soundLook(patch),
    ...Object.fromEntries(
      Object.entries(patch).filter(
        ([key, value]) => ['isolate', 'knockout', 'knockoutShape'].includes(key) && isFlag(value),
      ),
    ),
  }),
  characters: soundAttributes,
  paragraphs: soundAttributes,
  // With a style id, only the id is kept; otherwise the remaining fields are checked as a look.
  graphicStyle: ({ graphicStyle, ...look }) => (isText(graphicStyle) ? { graphicStyle } : soundLook(look)),
  font: ({ family }) => ({ family: isText(family) ? family : '' }),
  each: patch =>
    Object.fromEntries(
      Object.entries(patch).filter(([name, how]) => Object.hasOwn(eachEdits, name) && isSoundEdit(name, how)),
    ),
};

/** Sample looks on which every edit has an effect. */
const EDITED_LOOKS: readonly Look[] = [DEFAULT_GRADIENT, { type: 'solid', color: '#808080' } as const].map(
  paint => ({
    fill: paint,
    stroke: paint,
    strokeWidth: 1,
    opacity: 1,
    dash: [],
    arrowStart: { shape: 'triangle' },
    arrowEnd: { shape: 'triangle' },
  }),
);

/** Validates an edit by trying it, since only the edit itself knows its valid arguments. */
function isSoundEdit(name: string, how: unknown): boolean {
  try {
    // `how` is unchecked input, so the edit may throw; that counts as invalid.
    const change = eachEdits[name as keyof EachEdits]!(how as never);
    const looks = EDITED_LOOKS.map(look => changedLook(look, change) as Raw);
    // `soundLook` repairs bad values, so a look that it changes shows that the edit has produced
    // something invalid. Both sample looks must pass, as an argument may suit a gradient but not a
    // solid color, or the reverse.
    return looks.every(look => deepEqual(soundLook(look), look));
  } catch {
    return false;
  }
}

function soundPatch(patch: Raw, of: StyleStep['of']): Raw {
  if (of && Object.hasOwn(PATCHES, of)) return PATCHES[of](patch);
  // Text attributes sit one level down in `char` and are checked separately, then added to the
  // checked look.
  return { ...soundLook(patch), ...(isRecord(patch.char) && { char: soundAttributes(patch.char) }) };
}

function soundNeeds(needs: unknown): { needs?: Needs } {
  if (!isRecord(needs)) return {};
  // `readNeeds` takes a list of holders of needs, hence the wrapping; `source` is checked and
  // added separately.
  return { needs: { ...readNeeds([{ needs }]), ...(isText(needs.source) && { source: needs.source }) } };
}

/** Returns artwork that can be placed on a layer, or null. */
function soundSubtree({ root, nodes: given }: Raw): Subtree | null {
  // Nodes without a text id are dropped, as the records are keyed by id.
  const entries = records(given).flatMap(node => (isText(node.id) ? [[node.id, node] as const] : []));
  // The id 'root' is excluded, so a subtree can't bring a document root with it.
  const { nodes } = checkRecords(entries.filter(([id]) => id !== 'root'));
  const top = nodes.get(String(root));
  if (!top || top.type === 'layer') return null;
  // Drops nodes that aren't descendants of the top one.
  const held = (id: string): string[] => [id, ...(nodes.get(id)?.children ?? []).flatMap(held)];
  return { root: top.id, nodes: held(top.id).flatMap(id => nodes.get(id) ?? []) };
}
