/*
 * Builds the two controls that choose a font: one for the family and one for the face, which is a
 * weight together with a style. Both show the attributes passed to `refresh` and write choices to
 * the targeted text. The faces on offer depend on the family, so the second control recomputes its
 * options on each refresh.
 */
import { deepEqual } from '../../base/equal';
import { familyFaces, USUAL_FACES } from '../../engines/type/fonts/catalog';
import { MIXED } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { applyFontFamily, setCharAttrs } from '../../type/attributes/type-attributes';
import { typeSelectRow } from '../controls/type-select';
import { chosenFace, faceOptions, faceValue } from '../fonts/face-options';
import { fontFamilyButton } from '../fonts/font-family-button';
import type { TypeControl } from './type-control';

export function familyControl(app: App): TypeControl {
  const button = fontFamilyButton(app, { onPick: family => applyFontFamily(app, family) });
  const caption = buildElement('span.type-field-icon', icon('type', 16));
  return {
    el: buildElement('div.type-field', caption, button.el),
    refresh: ({ fontFamily }) => button.set(fontFamily),
  };
}

/** Builds the control for weight and style. For mixed families, it offers the most common ones. */
export function faceControl(app: App): TypeControl {
  const row = typeSelectRow('italic', 'Font style', [], value => {
    const { weight, style } = chosenFace(value);
    setCharAttrs(app, { fontWeight: weight, fontStyle: style }, { label: 'Font Style' });
  });
  let shown = '';
  return {
    el: row.el,
    refresh({ fontFamily, fontWeight, fontStyle }) {
      const face =
        fontWeight === MIXED || fontStyle === MIXED ? null : { weight: fontWeight, style: fontStyle };
      // Copies the usual faces, because the next line can append to the array and must not change
      // the shared list.
      const faces = fontFamily === MIXED ? [...USUAL_FACES] : familyFaces(fontFamily);
      // The text can use a face that the family does not list. It is added so that the select can
      // show it.
      if (face && !faces.some(each => deepEqual(each, face))) faces.push(face);
      const options = faceOptions(faces);
      const key = JSON.stringify(options);
      // Replaces the options only if their content changed, as refreshes also come from edits that
      // leave the faces alone.
      if (key !== shown) row.setOptions(options);
      shown = key;
      row.set(face ? faceValue(face) : MIXED);
    },
  };
}
