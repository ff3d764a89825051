import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { geometricBounds } from '../../core/bounds/node-bounds';
import { transformNodes } from '../../core/bounds/transform-nodes';
import { createGroup } from '../../core/document/create-node';
import { Document } from '../../core/document/document';
import type { GroupNode, PathNode } from '../../core/document/node';
import { Preferences } from '../../core/document/preferences';
import { sharedDocuments } from '../../core/document/shared-documents';
import { Editor } from '../../core/editor/editor';
import { scaleMatrix, translateMatrix } from '../../core/geometry/matrix';
import { maskArtOf } from '../../core/live/mask-art';
import type { App } from '../../shell/app/app';
import {
  editOpacityMask,
  finishMaskEditing,
  makeOpacityMask,
  releaseOpacityMask,
  setOpacityMaskFlag,
} from './change-opacity-masks';
import { installOpacityMasks } from './install-opacity-masks';
import {
  canMakeOpacityMask,
  maskBeingEdited,
  maskEditedHere,
  maskEditGroup,
  opacityMaskFlagState,
} from './opacity-masks';

const uninstall: (() => void)[] = [];
let activate: (editor: Editor) => void;
let doc: Document;
let editor: Editor;

beforeAll(() => {
  const app = {
    own: (...ends: (() => void)[]) => uninstall.push(...ends),
    on: (_: string, listener: typeof activate) => {
      activate = listener;
    },
  };
  installOpacityMasks(app as unknown as App);
});
afterAll(() => {
  for (const end of uninstall) end();
});

beforeEach(() => {
  doc = drawing(
    rectPath('a', 0, 0, 100, 50),
    rectPath('b', 50, 0, 100, 50),
    rectPath('top', 10, 10, 20, 20, { strokeWidth: 2 }),
  );
  editor = new Editor(doc, new Preferences(null));
  activate(editor);
});

const masked = (...ids: string[]) => {
  editor.select(ids);
  return makeOpacityMask(editor)!;
};
const maskOf = (id: string) => doc.get(id)!.opacityMask!;
const layer = () => doc.get('layer')!.children;

test('the topmost object masks the others, which become one', () => {
  editor.select(['top']);
  expect(canMakeOpacityMask(editor)).toBe(false);
  const group = masked('top', 'b', 'a');
  expect(layer()).toEqual([group]);
  expect(doc.get(group)!.children).toEqual(['a', 'b']);
  expect(maskOf(group)).toMatchObject({ art: { root: 'top' }, clip: true, invert: false });
  expect([...editor.selection]).toEqual([group]);
  doc.undo();
  expect(layer()).toEqual(['a', 'b', 'top']);
});

test('a group that loses its clipping path to a mask shows whole', () => {
  doc = drawing(rectPath('a', 0, 0, 9, 9), [
    createGroup([], { id: 'g', clip: true }),
    rectPath('b', 0, 0, 9, 9),
    rectPath('clip', 0, 0, 5, 5),
  ]);
  editor = new Editor(doc, new Preferences(null));
  masked('a', 'clip');
  expect(doc.get('g')).toMatchObject({ clip: false, children: ['b'] });
});

test('a linked mask goes with its object, and comes back looking as it did', () => {
  masked('a', 'top');
  const move = (id: string) => doc.transact('Move', () => transformNodes(doc, [id], translateMatrix(5, 0)));
  move('a');
  setOpacityMaskFlag(editor, 'unlinked', true, 'Unlink');
  move('a');
  expect(opacityMaskFlagState(editor, 'unlinked')).toBe(true);
  setOpacityMaskFlag(editor, 'unlinked', false, 'Link');
  expect('unlinked' in maskOf('a')).toBe(false);
  doc.transact('Scale', () => transformNodes(doc, ['a'], scaleMatrix(2)));
  const [, art] = releaseOpacityMask(editor);
  expect(layer()).toEqual(['a', art, 'b']);
  expect(geometricBounds(doc, doc.get(art))).toEqual({ x: 30, y: 20, w: 40, h: 40 });
  expect((doc.get(art) as PathNode).strokeWidth).toBe(4);
  expect(doc.get('a')!.opacityMask).toBeUndefined();
});

describe('editing a mask', () => {
  const edit = () => {
    masked('a', 'top');
    return editOpacityMask(editor)!;
  };

  test('takes place in an isolated group, from which the mask is made anew', () => {
    const group = edit();
    expect(editor.isolation).toBe(group);
    expect(maskBeingEdited(doc)!.id).toBe('a');
    expect(editOpacityMask(editor)).toBeNull();
    doc.transact('Draw', () => editor.insertDrawn(rectPath('more', 0, 0, 5, 5)));
    expect(finishMaskEditing(editor)).toBe('a');
    const { art, editing } = maskOf('a');
    expect([editing, art.nodes.length, (art.nodes[0] as GroupNode).maskEdit]).toEqual([
      undefined,
      3,
      undefined,
    ]);
    expect([editor.isolation, ...editor.selection]).toEqual([null, 'a']);
    // Undone, it goes on where it was.
    doc.undo();
    expect([maskEditGroup(doc)!.id, editor.isolation]).toEqual([group, group]);
    // Also from within what is isolated around it, as the art of a symbol.
    doc.redo();
    editor.isolation = 'layer';
    doc.undo();
    expect(editor.isolation).toBe(group);
    doc.undo();
    doc.undo();
    expect([maskEditGroup(doc), editor.isolation, maskOf('a').art.root]).toEqual([null, null, 'top']);
  });

  test('is entered by nobody who undoes something else, or opens the drawing, while a collaborator does it', () => {
    doc.transact('Draw', () => doc.insert(rectPath('mine', 0, 0, 5, 5), 'layer'));
    const others = Document.fromJSON(doc.toJSON());
    const elsewhere = new Editor(others, editor.prefs);
    elsewhere.select(['a', 'top']);
    makeOpacityMask(elsewhere);
    editOpacityMask(elsewhere);
    doc.applyRemote(new Map(others.nodes));
    doc.undo();
    expect([doc.has('mine'), !!maskEditGroup(doc), editor.isolation]).toEqual([false, true, null]);

    // Nor does whoever leaves something else, as Escape does, end it.
    sharedDocuments.add(doc).add(others);
    expect([maskEditedHere(editor), maskEditedHere(elsewhere)?.id]).toEqual([null, elsewhere.isolation]);
    const opened = new Editor(others, editor.prefs);
    activate(opened);
    expect(opened.isolation).toBeNull();
  });

  test('leaves a mask of nothing when all of it was deleted', () => {
    const group = edit();
    doc.transact('Delete', () => doc.removeAll(doc.get(group)!.children!));
    finishMaskEditing(editor);
    expect(maskOf('a').art.nodes).toMatchObject([{ type: 'group', children: [] }]);
  });

  test('ends when its object or its group is deleted', () => {
    const group = edit();
    doc.transact('Delete', () => doc.remove('a'));
    expect(layer()).toEqual(['b']);
    doc.undo();
    doc.transact('Delete', () => doc.remove(group));
    expect([maskEditGroup(doc), maskOf('a').editing]).toEqual([null, undefined]);
  });

  test('keeps an object that was put into its own mask', () => {
    const group = edit();
    doc.transact('Move', () => doc.move('a', group));
    expect(maskArtOf(doc, maskOf('a'))).toMatchObject({ root: { id: 'top' }, isEdited: false });
    finishMaskEditing(editor);
    expect([layer(), maskOf('a').art.nodes.length]).toEqual([['a', 'b'], 1]);
  });

  test('is no matter of copies', () => {
    edit();
    const [copy] = doc.cloneSubtrees(['layer']);
    const nodes = [copy.node, ...copy.descendants] as GroupNode[];
    expect(nodes.some(({ maskEdit, opacityMask }) => maskEdit || opacityMask?.editing)).toBe(false);
    expect(nodes.find(({ name }) => name === '<Opacity Mask>')!.hidden).toBe(true);
  });
});
