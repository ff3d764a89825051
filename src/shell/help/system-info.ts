/*
 * Gathers facts about the application, browser, display, graphics, hardware and storage, and shows
 * them in a dialog. Small functions each build one section of label and value pairs, and the
 * collected array feeds both the fact sheet on screen and the plain text that the Copy button puts
 * on the clipboard. Facts the browser withholds become words such as "Unknown" while a section is
 * built, so that the formatter needs no special cases. Only the storage section has to wait for
 * answers; the others are read at once.
 */
import { formatBytes } from '../../base/format-bytes';
import { accountName } from '../app/account';
import type { App } from '../app/app';
import { copyText } from '../ui/copy-text';
import { factSheet } from '../ui/fact-sheet';

/** A section of the report. */
export interface InfoSection {
  title: string;
  rows: [label: string, value: string][];
}

export interface GraphicsProbe {
  /**
   * False if no context could be created; the other fields are then absent.
   */
  webgl: 'WebGL 2' | 'WebGL 1' | false;
  renderer?: string;
  vendor?: string;
  /** In pixels. */
  maxTex?: number;
}

/** Browser features that the TypeScript types lack. */
interface NavigatorExtras {
  userAgentData?: { platform?: string };
  deviceMemory?: number;
  gpu?: unknown;
}

const UNKNOWN = 'Unknown';
const yesNo = (value: unknown) => (value ? 'Yes' : 'No');

/** Queries the graphics hardware through a hidden canvas. */
export function probeGraphics(): GraphicsProbe {
  try {
    const canvas = document.createElement('canvas');
    const second = canvas.getContext('webgl2');
    // The same canvas can be asked again, because a failed request for WebGL 2 does not bind it to
    // a context type.
    const gl = second ?? canvas.getContext('webgl');
    if (!gl) return { webgl: false };
    // Without this extension the names fall back to the plain RENDERER and VENDOR values, which
    // browsers often keep generic.
    const names = gl.getExtension('WEBGL_debug_renderer_info');
    const probe: GraphicsProbe = {
      webgl: second ? 'WebGL 2' : 'WebGL 1',
      renderer: text(gl.getParameter(names?.UNMASKED_RENDERER_WEBGL ?? gl.RENDERER)),
      vendor: text(gl.getParameter(names?.UNMASKED_VENDOR_WEBGL ?? gl.VENDOR)),
      maxTex: gl.getParameter(gl.MAX_TEXTURE_SIZE) ?? undefined,
    };
    // Gives up the context right away, since browsers limit how many may be live and the artwork
    // may need them. This must come after the reads above: a lost context answers null.
    gl.getExtension('WEBGL_lose_context')?.loseContext();
    return probe;
  } catch {
    return { webgl: false };
  }
}

const text = (value: unknown) => (value ? String(value) : undefined);

/** Collects the report about browser, display and hardware. Unavailable values are included as text. */
export async function collectSystemInfo(app: App): Promise<InfoSection[]> {
  // The order here is the order of the sections in the report.
  return [application(app), browser(), display(), graphics(), hardware(), await storage()];
}

/** Formats the report as plain text for support. */
export function formatSystemInfo(sections: readonly InfoSection[]): string {
  return sections
    .map(({ title, rows }) => [title, ...rows.map(([label, value]) => `  ${label}: ${value}`)].join('\n'))
    .join('\n\n');
}

/** Shows the report. Resolves when the dialog closes. */
export async function openSystemInfo(app: App): Promise<void> {
  const sections = await collectSystemInfo(app);
  // Answers false whether copying worked or not; the user learns the result from the notification.
  const copy = async () => {
    try {
      await copyText(formatSystemInfo(sections));
      app.notify('Copied system info.', { polite: true });
    } catch {
      app.notify('Could not copy to the clipboard.');
    }
    return false;
  };
  await app.dialogs.open({
    title: 'System Info',
    className: 'wide',
    body: factSheet('System information', sections),
    buttons: [
      { label: 'Copy', left: true, validate: copy },
      { label: 'Close', primary: true },
    ],
  });
}

function application(app: App): InfoSection {
  const { env, editors, prefs } = app;
  const name = accountName(app);
  return {
    title: 'Application',
    rows: [
      ['Environment', env === 'app' ? 'Cirrane desktop' : 'Web browser'],
      ['Signed in', name === null ? 'No' : `Yes (${name})`],
      ['Open documents', String(editors.length)],
      ['Theme', prefs.get('theme')],
    ],
  };
}

function browser(): InfoSection {
  const { userAgent, platform, languages, language, onLine } = navigator;
  // Only some browsers have this hint. It goes before the older `platform`, which is often frozen
  // or vague.
  const hint = (navigator as NavigatorExtras).userAgentData?.platform;
  return {
    title: 'Browser',
    rows: [
      ['User agent', userAgent || UNKNOWN],
      ['Platform', hint || platform || UNKNOWN],
      ['Languages', languages?.join(', ') || language || UNKNOWN],
      ['Online', yesNo(onLine !== false)],
    ],
  };
}

function display(): InfoSection {
  const { screen, innerWidth, innerHeight, devicePixelRatio } = window;
  const size = screen && `${screen.width} x ${screen.height} px, ${screen.colorDepth || '?'}-bit color`;
  return {
    title: 'Display',
    rows: [
      ['Screen', size || UNKNOWN],
      ['Window', `${innerWidth} x ${innerHeight} px`],
      ['Pixel ratio', String(devicePixelRatio || 1)],
      ['Wide color (P3)', yesNo(matchMedia('(color-gamut: p3)').matches)],
    ],
  };
}

function graphics(): InfoSection {
  const { webgl, renderer, vendor, maxTex } = probeGraphics();
  // Gives "Renderer (Vendor)", or the renderer alone. A vendor without a renderer is dropped, and
  // the row says that the GPU is not shared.
  const gpu = renderer && (vendor ? `${renderer} (${vendor})` : renderer);
  return {
    title: 'Graphics',
    rows: [
      ['WebGL', webgl || 'Not available'],
      ['GPU', gpu || 'Not shared by the browser'],
      ['Max texture size', maxTex ? `${maxTex} px` : UNKNOWN],
      ['WebGPU', yesNo((navigator as NavigatorExtras).gpu)],
      ['Off-screen canvas', yesNo('OffscreenCanvas' in window)],
      ['WebAssembly', yesNo('WebAssembly' in window)],
    ],
  };
}

function hardware(): InfoSection {
  const { hardwareConcurrency, maxTouchPoints } = navigator;
  const memory = (navigator as NavigatorExtras).deviceMemory;
  return {
    title: 'Hardware',
    rows: [
      ['CPU threads', String(hardwareConcurrency || UNKNOWN)],
      ['Memory', memory ? `About ${memory} GB` : 'Not shared by the browser'],
      ['Touch points', String(maxTouchPoints || 0)],
    ],
  };
}

async function storage(): Promise<InfoSection> {
  // The cast admits that the storage manager may be missing, as it is on pages without a secure
  // context.
  const area = navigator.storage as StorageManager | undefined;
  const estimate = await ask(() => area?.estimate());
  const persisted = await ask(() => area?.persisted());
  const { usage, quota } = estimate ?? {};
  // A usage of 0 is a real answer, so it is compared with undefined, while a quota of 0 counts as
  // unknown. For 1024 and 2621440 bytes the row reads "1.0 KB used of 2.5 MB available".
  const space =
    usage !== undefined && quota ? `${formatBytes(usage)} used of ${formatBytes(quota)} available` : UNKNOWN;
  return {
    title: 'Storage',
    rows: [
      ['Site storage', space],
      ['Persistent storage', persisted === undefined ? UNKNOWN : yesNo(persisted)],
      ['Private file system', yesNo(area && 'getDirectory' in area)],
      ['Save to files in place', yesNo('showSaveFilePicker' in window)],
      ['Clipboard images', yesNo('ClipboardItem' in window && navigator.clipboard?.write)],
      ['Local fonts', yesNo('queryLocalFonts' in window)],
    ],
  };
}

/**
 * Turns a missing feature, a thrown error and a rejected promise alike into undefined. It takes a
 * function, not a promise, so that a call that throws at once is caught here too.
 */
async function ask<T>(question: () => Promise<T> | undefined): Promise<T | undefined> {
  try {
    return await question();
  } catch {
    return undefined;
  }
}
