import type { Document } from '../../core/document/document';
import { changeEverywhere, type DocumentView } from '../../core/document/document-view';
import type { Node, NodePatch } from '../../core/document/node';
import type { Markup, SvgWriter } from '../../io/export-hooks';

declare module '../../core/document/node' {
  interface NodeBase {
    /** Scripts by the event attributes of SVG. They run in exported files and nowhere else. */
    svgEvents?: Readonly<Record<string, string>>;
  }
  interface RootRecord {
    /** Addresses of scripts that exported SVG files load. */
    svgScripts?: readonly string[];
    /** A script that stands in exported SVG files. */
    svgScript?: string;
  }
}

export const SVG_EVENT_ATTRIBUTES = [
  ...['onclick', 'onmousedown', 'onmouseup', 'onmouseover', 'onmousemove', 'onmouseout'],
  ...['onfocusin', 'onfocusout', 'onkeydown', 'onkeyup', 'onload'],
];

/** The events that an object has scripts for, in the order in which they are written. Files may hold anything here. */
export function eventsOf({ svgEvents }: Pick<Node, 'svgEvents'>): [name: string, code: string][] {
  if (typeof svgEvents !== 'object' || !svgEvents) return [];
  return SVG_EVENT_ATTRIBUTES.flatMap((name): [string, string][] => {
    const code: unknown = Object.hasOwn(svgEvents, name) && svgEvents[name];
    return typeof code === 'string' && code ? [[name, code]] : [];
  });
}

/** Stores the script of one event; an empty one takes the event away. */
export function setEvent(doc: Document, id: string, name: string, code: string): void {
  const node = doc.get(id);
  if (!node) return;
  const events = eventsOf(node).filter(([each]) => each !== name);
  if (code) events.push([name, code]);
  const svgEvents = events.length ? Object.fromEntries(events) : undefined;
  doc.transact('SVG Interactivity', () => doc.update(id, { svgEvents }));
}

/** Takes the scripts of all objects away, also in symbols and patterns. */
export function clearAllEvents(doc: Document): void {
  const cleared: NodePatch = { svgEvents: undefined };
  doc.transact('Clear All Events', () =>
    changeEverywhere(doc, piece => {
      for (const { id, svgEvents } of [...piece.nodes.values()]) if (svgEvents) piece.update(id, cleared);
    }),
  );
}

/** The addresses and the script that belong to the whole document. */
export function documentScripts({ root }: DocumentView): { links: string[]; code: string } {
  const { svgScripts, svgScript } = root as { svgScripts?: unknown; svgScript?: unknown };
  const links: unknown[] = Array.isArray(svgScripts) ? svgScripts : [];
  return {
    links: links.filter((link): link is string => typeof link === 'string' && link !== ''),
    code: typeof svgScript === 'string' ? svgScript : '',
  };
}

/** Whoever exports a drawing may not know what came with somebody else's artwork. */
const RUNS_SCRIPTS = 'The file runs scripts when a browser opens it: the SVG Interactivity panel has them.';

function svgEventAttrs(node: Node): Markup {
  return eventsOf(node)
    .map(([name, code]) => ` ${name}="${escapeSvgAttr(code)}"`)
    .join('');
}

/** What has its handlers already, and is still being written. */
const handled = new WeakSet<object>();

/**
 * The same where the writer makes a file, and only once for all elements that one object becomes: they lie in each other,
 * and have the fields of its record.
 */
export function writtenEvents(node: Node, writer: SvgWriter): Markup {
  if (!writer.isFile || !node.svgEvents) return '';
  const whole = writer.writing.find(each => each.node.svgEvents === node.svgEvents);
  if (whole && handled.has(whole)) return '';
  if (whole) handled.add(whole);
  return announced(svgEventAttrs(node), writer);
}

/** The scripts of the whole document, where the writer makes a file. */
export function writtenScripts(doc: DocumentView, writer: SvgWriter): Markup {
  return writer.isFile ? announced(svgDocumentScripts(doc), writer) : '';
}

function announced(scripts: Markup, writer: SvgWriter): Markup {
  if (scripts) writer.warn(RUNS_SCRIPTS);
  return scripts;
}

function svgDocumentScripts(doc: DocumentView): Markup {
  const { links, code } = documentScripts(doc);
  const linked = links.map(link => `<script href="${escapeSvgAttr(link)}"></script>`);
  const own = withoutControls(code).replaceAll(']]>', ']]]]><![CDATA[>');
  return linked.join('') + (code && `<script><![CDATA[\n${own}\n]]></script>`);
}

function escapeSvgAttr(text: string): Markup {
  return withoutControls(text)
    .replaceAll('&', '&amp;')
    .replaceAll('"', '&quot;')
    .replaceAll('<', '&lt;')
    .replaceAll('\n', '&#10;');
}

/** A single one of them makes a file unreadable. */
const withoutControls = (text: string) =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what must go
  text.replace(/[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]/g, '');
