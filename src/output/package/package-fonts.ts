/*
 * Turns the font uses of a document into package entries, report lines and a list of faces that
 * weren't copied. Character sets are gathered from the texts first, because a face may need
 * further font files for them. Then each use gets its status and, if its family is bundled and
 * copying is on, its files. Licenses are added along the way, before the font files they cover.
 */
import { pluralCount } from '../../base/plural-count';
import type { DocumentView } from '../../core/document/document-view';
import { findFontFamily, matchFace } from '../../engines/type/fonts/catalog';
import { readFontLicense } from '../../engines/type/fonts/font-files';
import { familyWithLetters } from '../../engines/type/fonts/letter-set-files';
import { type LetterSet, letterSetOf } from '../../engines/type/fonts/letter-sets';
import { loadStyleFace } from '../../engines/type/fonts/load-fonts';
import { styledRanges } from '../../engines/type/layout/styled-ranges';
import { type FontUse, fontKey, fontUsage } from '../../typography/proofing/fonts/font-usage';
import { documentTexts } from '../../typography/proofing/texts/document-texts';
import type { PackagePart } from './package-images';

/**
 * Collects the fonts used in a document. The program's own fonts are copied with their licenses and any
 * additional character sets in use. Other fonts are only listed in the report.
 */
export async function packageFonts(
  doc: DocumentView,
  { folder, copies }: { folder: string; copies: boolean },
): Promise<PackagePart> {
  const part: PackagePart = { entries: [], lines: [], missing: [] };
  const letters = lettersByFace(doc);
  const licensed = new Set<string>();
  const add = (name: string, data: ArrayBuffer | string): void => {
    // Different uses can lead to the same file, for example when two weights fall back to one
    // closest face. The first entry is kept, as a zip shouldn't hold a name twice.
    if (part.entries.some(entry => entry.name === `${folder}/${name}`)) return;
    part.entries.push({
      name: `${folder}/${name}`,
      data: typeof data === 'string' ? data : new Uint8Array(data),
    });
  };
  // Returns the license's name for the report and adds its text to the package as a side effect.
  // The set limits this to one file per family. Without copying, the name is still reported.
  const addLicense = async (family: string): Promise<string> => {
    const license = await readFontLicense(family);
    if (copies && !licensed.has(family)) add(`${withoutSpace(family)}-LICENSE.txt`, license);
    licensed.add(family);
    return /Apache License/.test(license) ? 'Apache License 2.0' : 'SIL Open Font License';
  };
  for (const use of fontUsage(doc)) {
    // Has to run before the loop over files, since it adds the family's license ahead of its
    // fonts.
    const status = [await statusOf(use, addLicense)];
    const files: string[] = [];
    if (copies && findFontFamily(use.family)?.source === 'bundled') {
      // The first pair, with no set and no character, stands for the basic font file. The others
      // carry a sample character, by which the loader picks the file for that set.
      for (const [letterSet, character] of [[null, ''] as const, ...(letters.get(use.key) ?? [])]) {
        const bytes = await readFace(use, character);
        if (!bytes) continue;
        // A set may come from a different family, which needs its own license. Greek text in
        // Lobster, for instance, is packaged with Inter's Greek file.
        if (letterSet) await addLicense(familyWithLetters(use.family, letterSet));
        const name = fileNameOf(use, letterSet);
        add(name, bytes);
        // The name is recorded even if add() skipped a duplicate, so the report line of this face
        // still lists the files it needs.
        files.push(name);
      }
      if (files.length) status.push(`copied to Fonts/${files.join(', Fonts/')}`);
    }
    const face = `${use.family} ${use.weight}${use.style === 'italic' ? ' Italic' : ''}`;
    // A face counts as missing if copying was requested but gave no file, which includes fonts
    // that are merely installed on this machine.
    if (copies && !files.length) part.missing.push(face);
    part.lines.push(`  ${face}  (${pluralCount(use.objects.size, 'use')}): ${status.join(', ')}`);
  }
  return part;
}

async function statusOf({ family }: FontUse, license: (family: string) => Promise<string>): Promise<string> {
  const known = findFontFamily(family);
  if (!known) return 'not available, substituted when shown';
  if (known.source !== 'bundled') return 'installed on this machine, not included';
  return `included with Tessary (${await license(known.family)})`;
}

/** Returns the additional character sets that texts use, by font face, each with a sample character. */
function lettersByFace(doc: DocumentView): Map<string, Map<LetterSet, string>> {
  const faces = new Map<string, Map<LetterSet, string>>();
  for (const { node } of documentTexts(doc)) {
    for (const { start, end, style } of styledRanges(node)) {
      const key = fontKey(style);
      const sets = faces.get(key) ?? new Map<LetterSet, string>();
      faces.set(key, sets);
      // Iterating a string goes by code points, so a character made of two surrogates stays whole.
      // The first character found for a set becomes its sample.
      for (const character of node.text.slice(start, end)) {
        const set = letterSetOf(character);
        if (set && !sets.has(set)) sets.set(set, character);
      }
    }
  }
  return faces;
}

async function readFace({ family, weight, style }: FontUse, character: string): Promise<ArrayBuffer | null> {
  const fontStyle = style === 'italic' ? 'italic' : 'normal';
  const load = await loadStyleFace({ fontFamily: family, fontWeight: weight, fontStyle }, character);
  return load?.bytes ?? null;
}

/** Returns the file name of a font. Uses the closest available face if the requested one doesn't exist. */
function fileNameOf({ family, weight, style }: FontUse, letters: LetterSet | null): string {
  // The assertion holds because the caller has already found the family to be bundled.
  const known = findFontFamily(family)!;
  const face = matchFace(known, weight, style) ?? { weight, style };
  const slant = face.style === 'italic' ? '-italic' : '';
  const name = letters ? familyWithLetters(known.family, letters) : known.family;
  // The suffix keeps the files of one face apart: Inter 400 gives Inter-400.woff, and its Cyrillic
  // set Inter-400-cyrillic.woff. Symbols get no suffix.
  const set = letters && letters !== 'symbols' ? `-${letters}` : '';
  return `${withoutSpace(name)}-${face.weight}${slant}${set}.woff`;
}

const withoutSpace = (name: string): string => name.replace(/\s+/g, '');
