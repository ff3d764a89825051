import { beforeAll, expect, it } from 'vitest';
import { loadEngineFromDisk } from '../../../test/fixtures/geometry-engine';
import { makeAnchor } from '../../core/geometry/curves';
import type { Subpath } from '../../core/geometry/types';
import type { StyledItem } from './brush';
import { editableOutlines, outlinedStrokes } from './editable-outlines';
import { variableWidthOutline } from './variable-width';
import { WIDTH_PROFILE_PRESETS } from './width-profile';

beforeAll(loadEngineFromDisk);

const arc: Subpath = {
  anchors: [makeAnchor(0, 0, 0, 0, 20, -40), makeAnchor(100, 0, 80, -40)],
  closed: false,
};
const stroke = { type: 'solid', color: '#000000' } as const;

it('gives an expanded arc the anchors that a careful person would set', () => {
  const pen: StyledItem = { subpaths: [arc], fill: null, stroke, strokeWidth: 3, strokeCap: 'round' };
  const [outlined] = editableOutlines(outlinedStrokes([pen]));
  expect(outlined).toMatchObject({ fill: stroke, stroke: null, subpaths: [{ closed: true }] });
  expect(outlined.subpaths[0].anchors).toHaveLength(8);

  const { points: profile } = WIDTH_PROFILE_PRESETS[1];
  const drawn = variableWidthOutline([arc], { stroke, strokeWidth: 8, widthProfile: profile ?? undefined });
  const [{ subpaths }] = editableOutlines(drawn);
  expect(subpaths[0].anchors.length).toBeLessThan(8);
});
