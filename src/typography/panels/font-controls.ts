import { faceStyleName, familyFaces, USUAL_FACES } from '../../engines/type/fonts/catalog';
import { MIXED } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { applyFontFamily, setCharAttrs } from '../../type/attributes/type-attributes';
import { typeSelectRow } from '../controls/type-select';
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
  const row = typeSelectRow('italic', 'Font style', [], chosen => {
    const [weight, fontStyle] = chosen.split('|');
    const patch = { fontWeight: Number(weight), fontStyle: fontStyle as 'normal' | 'italic' };
    setCharAttrs(app, patch, { label: 'Font Style' });
  });
  let shown = '';
  return {
    el: row.el,
    refresh({ fontFamily, fontWeight, fontStyle }) {
      const isMixed = fontWeight === MIXED || fontStyle === MIXED;
      const faces = fontFamily === MIXED ? [...USUAL_FACES] : familyFaces(fontFamily);
      if (!isMixed && !faces.some(face => face.weight === fontWeight && face.style === fontStyle))
        faces.push({ weight: fontWeight, style: fontStyle });
      const options = faces.map(({ weight, style }) => ({
        value: `${weight}|${style}`,
        label: faceStyleName(weight, style),
      }));
      const key = JSON.stringify(options);
      if (key !== shown) row.setOptions(options);
      shown = key;
      row.set(isMixed ? MIXED : `${fontWeight}|${fontStyle}`);
    },
  };
}
