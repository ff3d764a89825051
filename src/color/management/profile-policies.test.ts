/*
 * Tests what happens to colors when a document's profile differs from the working space, on
 * opening and on pasting. The small documents hold one plain hex fill and one fill with CMYK
 * numbers, so a test can tell which of the two a conversion touched. For pasting, the copy hook
 * first stamps the source profiles on the clipboard data, and the paste hook then compares them
 * with those of the target. The profile registry outlives a single test, so a profile registered
 * here is unregistered again.
 */
import { expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { plug } from '../../base/plug';
import { definitionKinds, needsOf, takeOver } from '../../core/document/definitions';
import type { Document } from '../../core/document/document';
import type { PathNode, RootRecord, Subtree, Swatch } from '../../core/document/node';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import type { ClipboardData } from '../../editing/operations/clipboard-hooks';
import { writeRgbProfile } from '../../engines/color/icc/built-in-profiles';
import { RGB_SPACES } from '../../engines/color/icc/color-spaces';
import {
  profileById,
  registerProfile,
  unregisterProfile,
} from '../../engines/color/profiles/profile-registry';
import { SWATCH_KIND } from '../../engines/paint/swatch-definitions';
import type { App } from '../../shell/app/app';
import { type ColorSettings, DEFAULT_COLOR_SETTINGS } from './color-settings';
import { embedProfile, registerEmbeddedProfiles } from './embedded-profiles';
import { checkOpenedProfile, colorProfileClipboardHook } from './profile-policies';

/**
 * Later checks compare this object by identity, so even a copy with equal numbers would count as
 * converted.
 */
const BLUE = { c: 100, m: 60, y: 0, k: 10 };

function documentWith(root: Partial<RootRecord>): Document {
  const fills = [
    { type: 'solid', color: '#204080' },
    { type: 'solid', color: '#204080', cmyk: BLUE },
  ] as const;
  const doc = drawing(...fills.map((fill, i) => rectPath(`p${i}`, 0, 0, 9, 9, { fill })));
  // Replaces the root directly in the node map instead of in a transaction, so the setup leaves no
  // undo step or modified state for the assertions to trip over.
  doc.nodes.set('root', { ...doc.root, ...root });
  return doc;
}

/**
 * Fills in nothing but the preferences. Without `iccProfiles`, the optional call that loads the
 * user's profiles is skipped.
 */
function appWith(settings: Partial<ColorSettings>): App {
  const prefs = new Preferences(null);
  prefs.set('colorSettings', { ...DEFAULT_COLOR_SETTINGS, ...settings });
  return { prefs } as App;
}

const fill = (doc: Document, id: string) =>
  (doc.get(id) as PathNode).fill as { color: string; cmyk?: object };

// The columns are color mode, document profile, settings, returned choice, profile afterwards and
// undo label. With default settings p3 is kept but coatedSheet is discarded, so the two modes have
// different default policies.
test.each([
  // The policy applies to other profiles of the document's kind.
  ['RGB', 'p3', {}, 'keep', 'p3', undefined],
  ['RGB', 'p3', { policyRgb: 'off' }, 'discard', undefined, 'Discard Profile'],
  ['RGB', 'p3', { policyRgb: 'convert' }, 'convert', undefined, 'Convert to Working Space'],
  ['CMYK', 'coatedSheet', {}, 'discard', undefined, 'Discard Profile'],
  ['CMYK', 'coatedSheet', { policyCmyk: 'convert' }, 'convert', undefined, 'Convert to Working Space'],
  // The working space, no profile and unusable profiles are left unchanged.
  ['CMYK', 'coatedSheet', { cmyk: 'coatedSheet' }, undefined, 'coatedSheet', undefined],
  ['RGB', 'none', { policyRgb: 'off' }, undefined, 'none', undefined],
  ['RGB', 'icc:0123', {}, undefined, 'icc:0123', undefined],
] as const)(
  'an opened %s document in %s under %j: %s',
  async (colorMode, colorProfile, settings, choice, after, step) => {
    const doc = documentWith({ colorMode, colorProfile });
    const app = appWith(settings as Partial<ColorSettings>);
    expect(await checkOpenedProfile(app, new Editor(doc, app.prefs))).toBe(choice);
    // A policy applied without asking leaves an undo step, yet the document is marked as saved
    // afterwards, so `dirty` is false even after a conversion.
    expect([doc.root.colorProfile, doc.undoLabel || undefined, doc.dirty]).toEqual([after, step, false]);
    const [bare, ink] = [fill(doc, 'p0').color !== '#204080', fill(doc, 'p1').cmyk !== BLUE];
    const converts = choice === 'convert';
    // Discarding a profile changes no color. Converting touches just the colors of the document's
    // mode: RGB changes the hex of p0 and leaves the inks of p1, CMYK does the reverse.
    expect([bare, ink]).toEqual([converts && colorMode === 'RGB', converts && colorMode === 'CMYK']);
  },
);

test('pasted colors keep their look or their numbers, as the policy says', () => {
  const pasted = (colorMode: 'RGB' | 'CMYK', settings: Partial<ColorSettings>) => {
    const app = appWith(settings);
    const source = documentWith({ colorMode, colorProfile: colorMode === 'RGB' ? 'p3' : 'newsprint' });
    const target = documentWith({ colorMode });
    const hook = colorProfileClipboardHook(app);
    const data = { items: source.exportSubtrees(['p0', 'p1']) } as never as ClipboardData;
    // Has to run before `paste`: without the recorded profiles, `paste` hands the data back
    // unchanged.
    hook.copy!(source, [], data);
    const { items } = hook.paste!(target, data);
    const fills = items.map(
      ({ nodes: [node] }) => (node as PathNode).fill as { color: string; cmyk?: object },
    );
    return [fills[0].color !== '#204080', fills[1].cmyk !== BLUE, fills[1].color];
  };
  expect(pasted('RGB', {})).toEqual([true, false, '#204080']);
  expect(pasted('RGB', { policyRgb: 'off' })).toEqual([false, false, '#204080']);
  // The default CMYK policy keeps numbers, so the inks from newsprint arrive untouched. Under
  // 'preserve' they are recalculated, while the hex beside them stays #204080.
  expect(pasted('CMYK', {})).toEqual([false, false, '#204080']);
  expect(pasted('CMYK', { policyCmyk: 'preserve' })).toEqual([false, true, '#204080']);
});

test('spot inks stay inks in other documents, each with one plate', () => {
  const paint = { type: 'solid', color: '#ff6600' } as const;
  const ink = { id: 'ink', name: 'Warm', paint, spot: true, global: true } as const;
  const shade = { id: 'shade', name: 'Shade', paint: { ...paint, color: '#204080' }, global: true } as const;
  const source = documentWith({ colorProfile: 'p3', swatches: [ink, shade] });
  const fills = [
    { ...paint, swatchId: 'ink' },
    { ...shade.paint, swatchId: 'shade' },
  ];
  source.transact('Fill', () => fills.forEach((fill, i) => void source.update(`p${i}`, { fill })));
  const hook = colorProfileClipboardHook(appWith({}));
  // The swatch kind stays plugged in for both pastes below, until `end()` takes it out.
  const end = plug(definitionKinds, SWATCH_KIND);
  const items = source.exportSubtrees(['p0', 'p1']);
  const data = { ...needsOf(source, items), items } as ClipboardData;
  hook.copy!(source, [], data);
  const pasteInto = (swatches: readonly Swatch[]) => {
    const target = documentWith({ swatches: [...swatches] });
    let pasted: readonly Subtree[] = [];
    // Fitting and taking over share one transaction, so the single undo below also removes the
    // swatches that came along.
    target.transact('Paste', () => {
      const fitted = hook.paste!(target, data);
      pasted = takeOver(target, fitted, fitted.items);
    });
    return { items: pasted.map(({ nodes: [node] }) => (node as PathNode).fill), target };
  };
  const fresh = pasteInto([]);
  expect(fresh.items[0]).toEqual(fills[0]);
  // The paste hook passes spot swatches through unconverted, although the source uses p3 and the
  // other swatch is converted.
  expect(fresh.target.root.swatches[0]).toEqual(ink);
  // The other color keeps its look under another profile and stays linked to its swatch.
  const { color } = fresh.target.root.swatches[1].paint as { color: string };
  expect(color).not.toBe('#204080');
  expect(fresh.items[1]).toEqual({ type: 'solid', color, swatchId: 'shade' });
  fresh.target.undo();
  expect(fresh.target.root.swatches).toEqual([]);

  // The target already has the same ink under another id. The pasted fill is linked to 'own'
  // instead of bringing a second plate, and only the shade is added.
  const other = pasteInto([{ ...ink, id: 'own' }]);
  expect(other.items[0]).toEqual({ ...paint, swatchId: 'own' });
  expect(other.target.root.swatches.map(({ id }) => id)).toEqual(['own', 'shade']);
  end();
});

test('a document brings its profile along', () => {
  const { primaries, white } = RGB_SPACES.p3;
  const { id } = registerProfile(writeRgbProfile('Theirs', primaries, white, { kind: 'gamma', gamma: 2 }));
  const doc = documentWith({ colorProfile: id });
  // Embedding stores the registered profile as an asset and returns true. The built-in p3 returns
  // false and adds nothing, so one asset remains.
  expect([embedProfile(doc, id), embedProfile(doc, 'p3'), doc.assets.size]).toEqual([true, false, 1]);
  // Makes the registry forget the profile, as if the document were opened in a new session. The
  // embedded asset must then bring it back under the same id.
  unregisterProfile(id);
  // An unreadable asset is skipped and doesn't keep the good one from being registered.
  doc.assets.set('icc-damaged', { mime: 'application/vnd.iccprofile', data: 'data:,no', name: '' });
  expect(registerEmbeddedProfiles(doc)).toEqual([id]);
  expect(profileById(id)).toMatchObject({ name: 'Theirs', source: 'embedded' });
  unregisterProfile(id);
});
