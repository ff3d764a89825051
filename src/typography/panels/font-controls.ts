import type { App } from '../../shell/app/app';
import { applyFontFamily, setCharAttrs } from '../../type/attributes/type-attributes';
import { MIXED } from '../../type/engine/styled-ranges';
import { faceStyleName, familyFaces, fontList } from '../../type/fonts/catalog';
import { typeSelectRow } from '../controls/type-select';
import type { TypeControl } from './type-control';

/** Chooses the font family of the targeted text. */
export function familyControl(app: App): TypeControl {
  const row = typeSelectRow('type', 'Font family', [], family => applyFontFamily(app, family));
  let listed = 0;
  return {
    el: row.el,
    refresh({ fontFamily }) {
      const families = fontList();
      const missing = fontFamily !== MIXED && !families.some(({ family }) => family === fontFamily);
      if (families.length !== listed || missing) {
        const names = families.map(({ family }) => family);
        if (missing) names.unshift(fontFamily);
        row.setOptions(names.map(name => ({ value: name, label: name })));
        listed = missing ? 0 : families.length;
      }
      row.set(fontFamily);
    },
  };
}

/** Chooses one of the family's faces. */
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
      const faces = fontFamily === MIXED ? [] : familyFaces(fontFamily);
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
