import { expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createGroup } from '../../core/document/create-node';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { makeEffect } from '../../core/live/effect-types';
import '../../effects/distort-effects';
import type { App } from '../../shell/app/app';
import { OBJECT_COMMANDS } from './object-commands';

test('Ungroup tells what only the whole group could have', () => {
  const group = (id: string, type: string) => createGroup([], { id, effects: [makeEffect(type)!] });
  const doc = drawing(
    [group('rounded', 'roundCorners'), rectPath('a', 0, 0, 9, 9), rectPath('b', 20, 0, 9, 9)],
    [group('twisted', 'twist'), rectPath('c', 0, 40, 9, 9), rectPath('d', 20, 40, 9, 9)],
  );
  const editor = new Editor(doc, new Preferences(null));
  const notify = vi.fn();
  const told = (id: string) => {
    editor.select([id]);
    OBJECT_COMMANDS.find(command => command.id === 'object.ungroup')!.run!({
      editor,
      notify,
    } as unknown as App);
    return notify.mock.calls.length;
  };
  expect([told('rounded'), told('twisted')]).toEqual([0, 1]);
});
