import { shortened } from '../../base/shortened';
import { mapInSlices } from '../../base/time-slices';
import { UserError } from '../../base/user-error';
import { layersInReach } from '../../core/document/edited-in-place';
import { newId } from '../../core/document/ids';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { ExportRegion } from '../../core/editor/export-region';
import { freeObjectsIn } from '../../editing/operations/layer-objects';
import { transactionsEnded } from '../../editing/operations/results';
import { downloadBlob, safeFileName } from '../../files/deliver-files';
import { isRecord } from '../../files/format/check-values';
import type { SvgExportOptions } from '../../io/svg/writer/svg-export-options';
import type { App } from '../../shell/app/app';
import { isRecordableCommand } from '../../shell/commands/recordable-commands';
import { cloneForScript, createScriptNode, scriptPatch } from './script-nodes';

type Operation = (...args: unknown[]) => unknown;

export interface ScriptApi {
  /** The functions that scripts can call, by name. Their arguments are untrusted. */
  operations: Readonly<Record<string, Operation>>;
  /** Returns the number of edits and commands so far. */
  changes(): number;
}

/** The maximum number of messages shown. More would cover the drawing. */
const MOST_LINES = 5;

const CONTAINERS = new Set(['layer', 'group', 'compound']);

/** Creates the API for one run of a script. It always works on the document in which the script began. */
export function makeScriptApi(app: App, editor: Editor, name: string): ScriptApi {
  const { doc } = editor;
  const coalesce = newId('script');
  let changes = 0;
  let lines = 0;

  /** Consecutive edits of a script are merged into one undo step. */
  const edit = (change: () => void): void => {
    doc.transact(name, change, { coalesce });
    changes++;
  };

  const clone = (node: Node) => cloneForScript(doc, node);
  /** Finds an object on a layer. Scripts can't access the definitions of symbols. */
  const node = (id: unknown): Node => {
    const found = id === 'root' ? undefined : doc.get(String(id));
    if (!found || !doc.layerOf(found.id)) throw new UserError(`No object with id "${id}".`);
    return found;
  };

  const operations: Record<string, Operation> = {
    selection: () => mapInSlices(editor.selectedNodes(), clone),
    objects(filter) {
      const type = isRecord(filter) ? filter.type : undefined;
      const found: Node[] = [];
      doc.walk(each => {
        if (each.type !== 'layer' && (type === undefined || each.type === type)) found.push(each);
      });
      return mapInSlices(found, clone);
    },
    get(id) {
      const found = doc.get(String(id));
      return found && clone(found);
    },
    update(id, patch) {
      const found = node(id);
      const changed = scriptPatch(found, patch);
      edit(() => doc.update(found.id, changed));
      return true;
    },
    create(description, options) {
      const made = createScriptNode(description);
      const { parent, index } = isRecord(options) ? options : {};
      const named = typeof parent === 'string' && doc.get(parent);
      const place = named && CONTAINERS.has(named.type) ? node(parent) : editor.targetLayer();
      if (!place) throw new UserError('The document has no layer to draw on.');
      if (place.type === 'compound' && made.type !== 'path')
        throw new UserError('A compound path can hold nothing but paths.');
      const at = Number.isInteger(index) ? Math.max(0, Number(index)) : undefined;
      edit(() => doc.insert(made, place.id, at));
      return made.id;
    },
    remove(id) {
      const found = node(id);
      const layers = layersInReach(doc);
      if (layers.length === 1 && layers[0].id === found.id)
        throw new UserError('The last layer cannot be removed.');
      edit(() => doc.remove(found.id));
      return true;
    },
    select(ids) {
      const given: unknown[] = Array.isArray(ids) ? ids : [];
      const nodes = given.flatMap(id => (typeof id === 'string' && id !== 'root' && doc.get(id)) || []);
      // Layers can't be selected, so their objects are.
      const objects = nodes.flatMap(each => (each.type === 'layer' ? freeObjectsIn(doc, each) : each));
      editor.select(objects.map(each => each.id));
      return true;
    },
    async command(id) {
      const command = String(id);
      if (!app.commands.get(command)) throw new UserError(`Unknown command "${command}".`);
      if (!isRecordableCommand(command) || command.startsWith('generative.'))
        throw new UserError(`Scripts cannot run the command "${command}".`);
      app.activate(editor);
      changes++;
      await app.commands.run(command);
      return true;
    },
    exportSVG: options =>
      app.exporters?.svg?.(editor, (isRecord(options) ? options : {}) as ExportRegion & SvgExportOptions),
    async download(fileName, text, type = 'text/plain') {
      const blob = new Blob([String(text)], { type: String(type) });
      await downloadBlob(blob, safeFileName(String(fileName ?? ''), 'output.txt'));
      return true;
    },
    async prompt(label, value = '') {
      const answer = await app.dialogs.form<{ value: string }>({
        title: name,
        fields: [{ key: 'value', label: String(label), type: 'text', value: String(value ?? '') }],
      });
      return answer?.value;
    },
    confirm: async message => (await app.dialogs.confirm({ title: name, message: String(message) })) === true,
    log: text => app.notify(shortened(`${name}: ${text}`, 300), { polite: ++lines > MOST_LINES }),
  };
  for (const [method, run] of Object.entries(operations))
    operations[method] = async (...args) => {
      // Waits for the user's current edit, so that the script's changes don't become part of it.
      if (doc.tx) await transactionsEnded(doc);
      if (!app.editors.includes(editor)) throw new UserError('The document of the script was closed.');
      return run(...args);
    };
  return { operations, changes: () => changes };
}
