import type { Document } from '../../core/document/document';
import type { Editor } from '../../core/editor/editor';
import { type ClipboardHook, clipboardStore } from '../../editing/operations/clipboard-hooks';
import {
  profileById,
  profileDisplayName,
  resolveProfileId,
} from '../../engines/color/profiles/profile-registry';
import type { App } from '../../shell/app/app';
import { policyChoiceDialog } from './choice-dialog';
import { type ColorSettings, colorSettingsOf } from './color-settings';
import {
  convertClipboardItems,
  convertDocumentColors,
  convertPaint,
  profileConversion,
} from './convert-colors';
import { documentCmykProfile, documentRgbProfile, transformOptions } from './document-profiles';
import { assignProfile } from './embedded-profiles';

declare module '../../editing/operations/clipboard-hooks' {
  interface ClipboardData {
    /** The profiles of the document that the artwork was copied from. */
    colorProfiles?: { rgb: string; cmyk: string };
  }
}

type Kind = 'RGB' | 'CMYK';

const kindOf = (doc: Document): Kind => (doc.root.colorMode === 'CMYK' ? 'CMYK' : 'RGB');

/** Returns the working space for a color mode, and the policy for documents with another profile. */
const workingSpace = (settings: ColorSettings, kind: Kind) =>
  kind === 'CMYK'
    ? { profile: settings.cmyk, policy: settings.policyCmyk }
    : { profile: settings.rgb, policy: settings.policyRgb };

/** Whether a document has an available profile that matches its color mode. */
function hasOwnProfile(doc: Document): boolean {
  const { colorProfile } = doc.root;
  return !!colorProfile && colorProfile !== 'none' && profileById(colorProfile)?.kind === kindOf(doc);
}

export type OpenedProfileChoice = 'leave' | 'assign' | 'keep' | 'convert' | 'discard';

/** Applies the profile policy to an opened document, or asks the user first if the settings say so. */
export async function checkOpenedProfile(app: App, editor: Editor): Promise<OpenedProfileChoice | undefined> {
  const { doc } = editor;
  const settings = colorSettingsOf(app);
  const kind = kindOf(doc);
  const { profile: working, policy } = workingSpace(settings, kind);
  // The user's own profiles may still be loading after the start.
  if (!profileById(working)) await app.iccProfiles?.load();
  const { colorProfile } = doc.root;
  const name = editor.name ? `“${editor.name}”` : 'This document';
  const workingName = profileDisplayName(working);
  if (colorProfile === 'none') return undefined;
  if (!hasOwnProfile(doc)) {
    if (!settings.askMissing || policy === 'off') return undefined;
    const choice = await policyChoiceDialog(app, {
      title: 'Missing Profile',
      message: colorProfile
        ? `${name} names a ${kind} profile that is not available.`
        : `${name} has no ${kind} profile of its own.`,
      options: [
        ['leave', 'Leave as is (use the working space while it is open)'],
        ['assign', `Assign the working ${kind} profile: ${workingName}`],
      ],
      value: 'leave',
    });
    if (choice === 'assign') assignProfile(doc, working);
    return choice;
  }
  if (colorProfile === working) return undefined;
  let choice: OpenedProfileChoice | undefined =
    policy === 'convert' ? 'convert' : policy === 'preserve' ? 'keep' : 'discard';
  if (settings.askOpen)
    choice = await policyChoiceDialog(app, {
      title: 'Profile Mismatch',
      message: `${name} uses ${profileDisplayName(colorProfile!)}, which differs from the working ${kind} space (${workingName}).`,
      options: [
        ['keep', 'Use the document’s profile'],
        ['convert', 'Convert the colors to the working space'],
        ['discard', 'Discard the profile (keep the color numbers)'],
      ],
      value: choice,
    });
  const wasSaved = !doc.dirty;
  if (choice === 'convert') convertToWorkingSpace(app, doc);
  else if (choice === 'discard')
    doc.transact('Discard Profile', () => doc.updateRoot({ colorProfile: undefined }));
  // The user hasn't changed the document yet, so it doesn't count as modified.
  if (wasSaved && !settings.askOpen) doc.markSaved();
  return choice;
}

/** Converts a document to the working space and keeps the appearance of its colors. */
function convertToWorkingSpace(app: App, doc: Document): void {
  const kind = kindOf(doc);
  const key = kind === 'CMYK' ? 'cmyk' : 'rgb';
  const working = resolveProfileId(workingSpace(colorSettingsOf(app), kind).profile, kind);
  doc.transact('Convert to Working Space', () => {
    const convert =
      hasOwnProfile(doc) &&
      profileConversion({ [key]: doc.root.colorProfile }, { [key]: working }, transformOptions(app));
    if (convert) convertDocumentColors(doc, convert);
    doc.updateRoot({ colorProfile: undefined });
  });
}

type PasteChoice = 'convert' | 'numbers';

/** The user's answer for the next paste. */
let pending: PasteChoice | null = null;

const profilesOf = (app: App, doc: Document) => ({
  rgb: documentRgbProfile(app, doc),
  cmyk: documentCmykProfile(app, doc),
});

/** Whether copied artwork has another profile than the document, for the document's color mode. */
function differs(app: App, doc: Document, copied: { rgb: string; cmyk: string } | undefined): boolean {
  const key = kindOf(doc) === 'CMYK' ? 'cmyk' : 'rgb';
  return !!copied && copied[key] !== profilesOf(app, doc)[key];
}

function usualChoice(app: App, doc: Document): PasteChoice {
  const { policy } = workingSpace(colorSettingsOf(app), kindOf(doc));
  return policy === 'off' || policy === 'preserveNumbers' ? 'numbers' : 'convert';
}

/** Asks how to handle the colors of copied artwork. Returns undefined if the user cancels pasting. */
function pastePolicyDialog(
  app: App,
  doc: Document,
  copied: { rgb: string; cmyk: string },
): Promise<PasteChoice | undefined> {
  const key = kindOf(doc) === 'CMYK' ? 'cmyk' : 'rgb';
  const [from, to] = [copied, profilesOf(app, doc)].map(profiles => profileDisplayName(profiles[key]));
  return policyChoiceDialog<PasteChoice>(app, {
    title: 'Paste Profile Mismatch',
    message: `The artwork comes from a document using ${from}; this document uses ${to}.`,
    options: [
      ['convert', 'Convert the colors (keep their appearance)'],
      ['numbers', 'Don’t convert (keep the color numbers)'],
    ],
    value: usualChoice(app, doc),
    cancel: true,
  });
}

/** Must be awaited before pasting. Returns false if the user cancels. */
export async function askBeforePasting(app: App): Promise<boolean> {
  pending = null;
  const doc = app.editor?.doc;
  const copied = clipboardStore.data?.colorProfiles;
  if (!doc || !copied || !colorSettingsOf(app).askPaste || !differs(app, doc, copied)) return true;
  pending = (await pastePolicyDialog(app, doc, copied)) ?? null;
  return !!pending;
}

/** Adds profiles to copied artwork and converts its colors when it is pasted. */
export const colorProfileClipboardHook = (app: App): ClipboardHook => ({
  copy(doc, _, data) {
    data.colorProfiles = profilesOf(app, doc);
  },
  paste(doc, data) {
    const { colorProfiles: copied, swatches, items } = data;
    const choice = pending ?? usualChoice(app, doc);
    pending = null;
    const convert =
      copied && choice === 'convert' && differs(app, doc, copied)
        ? profileConversion(copied, profilesOf(app, doc), transformOptions(app))
        : null;
    if (!convert) return data;
    return {
      ...data,
      items: convertClipboardItems(items, convert),
      // Spot inks are the same in every document.
      swatches: swatches?.map(swatch =>
        swatch.spot ? swatch : { ...swatch, paint: convertPaint(swatch.paint, convert) },
      ),
    };
  },
});
