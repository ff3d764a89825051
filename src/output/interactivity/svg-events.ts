import type { Document } from '../../core/document/document';
import { changeEverywhere, type DocumentView } from '../../core/document/document-view';
import type { Node, NodePatch } from '../../core/document/node';
import type { Markup, SvgWriter } from '../../io/export-hooks';

declare module '../../core/document/node' {
  interface NodeBase {
    /** Scripts by SVG event attribute. They only run in exported files. */
    svgEvents?: Readonly<Record<string, string>>;
  }
  interface RootRecord {
    /** URLs of scripts that exported SVG files load. */
    svgScripts?: readonly string[];
    /** A script that is embedded in exported SVG files. */
    svgScript?: string;
  }
}

export const SVG_EVENT_ATTRIBUTES = [
  'onclick',
  'onmousedown',
  'onmouseup',
  'onmouseover',
  'onmousemove',
  'onmouseout',
  'onfocusin',
  'onfocusout',
  'onkeydown',
  'onkeyup',
  'onload',
];

/**
 * Returns the events of a node that have scripts, in output order. Validates the data, since it may come from
 * a file.
 */
export function eventsOf({ svgEvents }: Pick<Node, 'svgEvents'>): [name: string, code: string][] {
  if (typeof svgEvents !== 'object' || !svgEvents) return [];
  return SVG_EVENT_ATTRIBUTES.flatMap((name): [string, string][] => {
    const code: unknown = Object.hasOwn(svgEvents, name) && svgEvents[name];
    return typeof code === 'string' && code ? [[name, code]] : [];
  });
}

/** Sets the script of an event. An empty script removes the event. */
export function setEvent(doc: Document, id: string, name: string, code: string): void {
  const node = doc.get(id);
  if (!node) return;
  const events = eventsOf(node).filter(([each]) => each !== name);
  if (code) events.push([name, code]);
  const svgEvents = events.length ? Object.fromEntries(events) : undefined;
  doc.transact('SVG Interactivity', () => doc.update(id, { svgEvents }));
}

/** Removes the scripts of all objects, including those in symbols and patterns. */
export function clearAllEvents(doc: Document): void {
  const cleared: NodePatch = { svgEvents: undefined };
  doc.transact('Clear All Events', () =>
    changeEverywhere(doc, piece => {
      for (const { id, svgEvents } of [...piece.nodes.values()]) if (svgEvents) piece.update(id, cleared);
    }),
  );
}

/** Returns the script URLs and the embedded script of a document. */
export function documentScripts({ root }: DocumentView): { links: string[]; code: string } {
  const { svgScripts, svgScript } = root as { svgScripts?: unknown; svgScript?: unknown };
  const links: unknown[] = Array.isArray(svgScripts) ? svgScripts : [];
  return {
    links: links.filter((link): link is string => typeof link === 'string' && link !== ''),
    code: typeof svgScript === 'string' ? svgScript : '',
  };
}

/** Users may not know that artwork from others contains scripts. */
const RUNS_SCRIPTS = 'The file runs scripts when a browser opens it: the SVG Interactivity panel has them.';

function svgEventAttrs(node: Node): Markup {
  return eventsOf(node)
    .map(([name, code]) => ` ${name}="${escapeSvgAttr(code)}"`)
    .join('');
}

/** Records from the writer's stack whose event handlers are already written. */
const handled = new WeakSet<object>();

/**
 * Returns the event attributes of a node if the writer creates a file. An object can become several nested
 * elements that share its fields: only the first one gets the handlers.
 */
export function writtenEvents(node: Node, writer: SvgWriter): Markup {
  if (!writer.isFile || !node.svgEvents) return '';
  const whole = writer.writing.find(each => each.node.svgEvents === node.svgEvents);
  if (whole && handled.has(whole)) return '';
  if (whole) handled.add(whole);
  return announced(svgEventAttrs(node), writer);
}

/** Returns the document's scripts if the writer creates a file. */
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

/** XML doesn't allow control characters: a single one makes a file unreadable. */
const withoutControls = (text: string) =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what must go
  text.replace(/[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]/g, '');
