import type { Document } from '../../core/document/document';
import { documentsAtRest } from '../../core/document/documents-at-rest';
import { originOf } from '../../core/document/ids';
import type { Node, TextNode } from '../../core/document/node';
import { CHAR_DEFAULTS, TEXT_PARA_DEFAULTS } from '../../core/document/node-defaults';
import type { CharAttrs, ParaAttrs, TextPaints } from '../../core/document/text-types';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import type { TypeSession } from '../editing/type-session';
import { storyHead } from '../stories/story-frames';

/** What new type looks like; features add fields of their own. Lives as long as the run. */
export interface TypeDefaults extends TextPaints {
  char: CharAttrs;
  para: ParaAttrs;
}

declare module '../../shell/app/app' {
  interface AppExtras {
    typeDefaults?: TypeDefaults;
  }
}

/** The text being edited in the active document, or null. */
export function activeTypeSession(app: App): TypeSession | null {
  const { typeSession, editor } = app;
  return typeSession && editor?.textEdit && typeSession.editor === editor ? typeSession : null;
}

/** The selected texts, with those inside selected groups and layers. */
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

/** The texts that hold the stories of the selected ones, each once. */
export function selectedStoryHeads(editor: Editor): TextNode[] {
  return [...new Set(selectedTextNodes(editor).map(node => storyHead(editor.doc, node)))];
}

/** What a type control works on: the edited text, else the selected ones. */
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
  // A paragraph style is for the document that has it, and so is its look.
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

/**
 * The open document that a text record belongs to. The engine's hooks get records only: their own document first,
 * then one that has another version of the node, as for a text that is tried out or drawn with effects.
 */
export function docOfNode(app: App, node: TextNode | null | undefined): Document | null {
  if (!node) return null;
  for (const { doc } of app.editors) if (doc.get(node.id) === node) return doc;
  for (const doc of documentsAtRest) if (doc.get(node.id) === node) return doc;
  // Of a copy in a symbol that another one shows, the source may be an instance that stands nowhere.
  for (const id of [node.source ?? node.id, originOf(node.id)]) {
    if (app.editor?.doc.has(id)) return app.editor.doc;
    const editor = app.editors.find(({ doc }) => doc.has(id));
    if (editor) return editor.doc;
  }
  return null;
}
