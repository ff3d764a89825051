import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import { documentsAtRest } from '../../core/document/documents-at-rest';
import { originOf } from '../../core/document/ids';
import type { Node, TextNode } from '../../core/document/node';
import { CHAR_DEFAULTS, TEXT_PARA_DEFAULTS } from '../../core/document/node-defaults';
import type { CharAttrs, ParaAttrs, TextPaints } from '../../core/document/text-types';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import type { TypeSession } from '../editing/type-session';
import { storyHead } from '../stories/story-frames';

/** Attributes of new type, to which features add their own. They last until the program closes. */
export interface TypeDefaults extends TextPaints {
  char: CharAttrs;
  para: ParaAttrs;
}

declare module '../../shell/app/app' {
  interface AppExtras {
    typeDefaults?: TypeDefaults;
  }
}

/** Returns the editing session in the active document, or null. */
export function activeTypeSession(app: App): TypeSession | null {
  const { typeSession, editor } = app;
  return typeSession && editor?.textEdit && typeSession.editor === editor ? typeSession : null;
}

/** Returns the selected texts, including those in selected groups and layers. */
export function selectedTextNodes(editor: Editor): TextNode[] {
  return [
    ...editor.memo('selected-texts', () => {
      const texts: TextNode[] = [];
      const collect = (node: Node | undefined): void => {
        if (node?.type === 'text') texts.push(node);
        else if (node?.type === 'group' || node?.type === 'layer')
          for (const id of node.children) collect(editor.doc.get(id));
      };
      for (const id of editor.topSelection()) collect(editor.doc.get(id));
      return texts;
    }),
  ];
}

/** Returns the first frames of the selected stories, without duplicates. */
export function selectedStoryHeads(editor: Editor): TextNode[] {
  return [...new Set(selectedTextNodes(editor).map(node => storyHead(editor.doc, node)))];
}

/** Returns the texts to which type controls apply: the edited one, or else the selected ones. */
export function typeTargets(app: App): TextNode[] {
  const session = activeTypeSession(app);
  if (session) return session.node ? [session.node] : [];
  return app.editor ? selectedTextNodes(app.editor) : [];
}

export function hasTypeTarget(app: App): boolean {
  return !!activeTypeSession(app) || (!!app.editor && selectedTextNodes(app.editor).length > 0);
}

export function ensureTypeDefaults(app: App): TypeDefaults {
  const style = app.typeDefaults?.para.paraStyle;
  const root = app.editor?.doc.root;
  const language = app.typeDefaults?.char.language;
  // The defaults refer to a paragraph style that doesn't exist in this document.
  if (style && root && !root.paraStyles?.some(({ id }) => id === style)) app.typeDefaults = undefined;
  app.typeDefaults ??= {
    char: { ...CHAR_DEFAULTS, ...(language && { language }) },
    para: { ...TEXT_PARA_DEFAULTS },
    fill: { type: 'solid', color: '#000000' },
    stroke: null,
    strokeWidth: 1,
  };
  return app.typeDefaults;
}

/** Returns the text that a copy shows, such as one for drawing. In symbol instances, `source` is the instance. */
export function originalText(doc: DocumentView, { id, source = id }: TextNode): TextNode | null {
  for (const each of [source, originOf(id)]) {
    const node = doc.get(each);
    if (node?.type === 'text') return node;
  }
  return null;
}

/**
 * Finds the open document of a text record, which is all that the engine's callbacks get. Previews and effects
 * use changed copies, so that only the document with the original can be found, preferably the active one.
 */
export function docOfNode(app: App, node: TextNode | null | undefined): Document | null {
  if (!node) return null;
  for (const { doc } of app.editors) if (doc.get(node.id) === node) return doc;
  for (const doc of documentsAtRest) if (doc.get(node.id) === node) return doc;
  // For nested symbols, `source` may be an instance that isn't in the document.
  const hasOriginal = ({ doc }: Editor) => doc.has(node.source ?? node.id) || doc.has(originOf(node.id));
  const editor = app.editor && hasOriginal(app.editor) ? app.editor : app.editors.find(hasOriginal);
  return editor?.doc ?? null;
}
