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

/** The working space for a kind of documents, and what happens to those with another. */
const workingSpace = (settings: ColorSettings, kind: Kind) =>
  kind === 'CMYK'
    ? { profile: settings.cmyk, policy: settings.policyCmyk }
    : { profile: settings.rgb, policy: settings.policyRgb };

/** Whether a document names a profile of its kind that is there. */
function hasOwnProfile(doc: Document): boolean {
  const { colorProfile } = doc.root;
  return !!colorProfile && colorProfile !== 'none' && profileById(colorProfile)?.kind === kindOf(doc);
}

export type OpenedProfileChoice = 'leave' | 'assign' | 'keep' | 'convert' | 'discard';

/** Does with an opened document's profile what the settings say, or the user when they say to ask. */
export async function checkOpenedProfile(app: App, editor: Editor): Promise<OpenedProfileChoice | undefined> {
  const { doc } = editor;
  const settings = colorSettingsOf(app);
  const kind = kindOf(doc);
  const { profile: working, policy } = workingSpace(settings, kind);
  // Right after the start the user's own profiles are still being read.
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
  // Nobody has touched the document yet.
  if (wasSaved && !settings.askOpen) doc.markSaved();
  return choice;
}

/** Gives a document the working space of its kind; its colours look as before. */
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

/** What the user has answered for the paste that comes next. */
let pending: PasteChoice | null = null;

const profilesOf = (app: App, doc: Document) => ({
  rgb: documentRgbProfile(app, doc),
  cmyk: documentCmykProfile(app, doc),
});

/** Whether copied artwork comes from a document whose profile of this one's kind is another. */
function differs(app: App, doc: Document, copied: { rgb: string; cmyk: string } | undefined): boolean {
  const key = kindOf(doc) === 'CMYK' ? 'cmyk' : 'rgb';
  return !!copied && copied[key] !== profilesOf(app, doc)[key];
}

function usualChoice(app: App, doc: Document): PasteChoice {
  const { policy } = workingSpace(colorSettingsOf(app), kindOf(doc));
  return policy === 'off' || policy === 'preserveNumbers' ? 'numbers' : 'convert';
}

/** Asks what becomes of the colours of copied artwork; undefined when the user doesn't want to paste it. */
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

/** To be awaited before the program's own copy is pasted; answers false when nothing shall be. */
export async function askBeforePasting(app: App): Promise<boolean> {
  pending = null;
  const doc = app.editor?.doc;
  const copied = clipboardStore.data?.colorProfiles;
  if (!doc || !copied || !colorSettingsOf(app).askPaste || !differs(app, doc, copied)) return true;
  pending = (await pastePolicyDialog(app, doc, copied)) ?? null;
  return !!pending;
}

/** Sends the profiles of artwork with it, and converts its colours where it is pasted. */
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
      // A spot ink is the same ink in every document.
      swatches: swatches?.map(swatch =>
        swatch.spot ? swatch : { ...swatch, paint: convertPaint(swatch.paint, convert) },
      ),
    };
  },
});
