/*
 * Turns graphic styles from outside the document into styles that can be added to one. The text of
 * a chosen file is parsed, and its entries then go through readStyles, which checks them and
 * collects the definitions that they need. Unreadable text gives null instead of an exception, and
 * the function that asks for the file turns that null into a message.
 */
import type { AppearanceItem, Effect } from '../../core/document/node';
import { normalizeEffect } from '../../core/live/effect-types';
import { isNamedLook, soundLook } from '../../files/format/check-styles';
import { isRecord, isText } from '../../files/format/check-values';
import { pickTextFile } from '../../files/libraries/library-files';
import { readNeeds, withoutForeignLinks } from '../../files/libraries/library-needs';
import type { App } from '../../shell/app/app';
import { type GraphicStyle, type GraphicStyleFields, newGraphicStyleId } from './graphic-styles';
import type { GraphicStyleLibrary } from './style-library-menu';

/** Lets the user choose a library file. */
export async function openGraphicStyleLibraryFile(app: App): Promise<GraphicStyleLibrary | null> {
  const file = await pickTextFile('.json,application/json');
  if (!file) return null;
  const library = readStyleLibrary(file.text, file.name);
  if (!library) app.notify('That file has no graphic styles this app can read.');
  return library;
}

/**
 * Parses a library file, including files of earlier versions without a format name. Returns null if it
 * contains no styles.
 */
export function readStyleLibrary(text: string, fileName: string): GraphicStyleLibrary | null {
  let content: unknown;
  try {
    content = JSON.parse(text);
  } catch {
    return null;
  }
  if (!isRecord(content)) return null;
  // The first of the two fields that is an array wins, even an empty one. Without an array the
  // list is empty, which ends in null below.
  const read = readStyles([content.styles, content.items].find(Array.isArray) ?? []);
  if (!read.styles.length) return null;
  const name = isText(content.name) && content.name ? content.name : null;
  // Without a name of its own, "retro.v2.json" gets the id "file-retro.v2.json" and the name
  // "retro.v2", as just the last extension is dropped.
  return { id: `file-${name ?? fileName}`, name: name ?? fileName.replace(/\.[^.]*$/, ''), ...read };
}

/**
 * Validates styles from outside the document. Only their appearance and the definitions they need are kept.
 */
export function readStyles(
  entries: readonly unknown[],
): Required<Pick<GraphicStyleLibrary, 'styles' | 'needs'>> {
  // Read from the raw entries, because the styles built below keep just a name and a look.
  const needs = readNeeds(entries);
  const styles = entries.filter(isNamedLook).map(({ name, style }): GraphicStyle => {
    const look: GraphicStyleFields = soundLook(style);
    if (look.effects) look.effects = knownEffects(look.effects);
    // Items of both stacks carry effect lists of their own, which the line above doesn't reach.
    for (const key of ['appearance', 'groupAppearance'] as const)
      if (look[key]) look[key] = look[key].map(withKnownEffects);
    return { id: newGraphicStyleId(), name: isText(name) && name ? name : 'Graphic Style', style: look };
  });
  return { styles: withoutForeignLinks(styles, needs), needs };
}

function withKnownEffects(item: AppearanceItem): AppearanceItem {
  return item.effects ? { ...item, effects: knownEffects(item.effects) } : item;
}

function knownEffects(effects: readonly Effect[]): Effect[] {
  // An effect that normalizeEffect gives no value for is dropped, so the result can be shorter
  // than the input.
  return effects.flatMap(effect => normalizeEffect(effect) ?? []);
}
