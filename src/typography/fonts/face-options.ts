import { type Face, type FontStyle, faceStyleName } from '../../engines/type/fonts/catalog';

/** The weights and styles of a font, as options of a list. */
export const faceOptions = (faces: readonly Face[]): { value: string; label: string }[] =>
  faces.map(face => ({ value: faceValue(face), label: faceStyleName(face.weight, face.style) }));

export const faceValue = ({ weight, style }: Face): string => `${weight}|${style}`;

/** Returns the weight and style of a chosen option. */
export function chosenFace(value: string): Face {
  const [weight, style] = value.split('|');
  return { weight: Number(weight), style: style as FontStyle };
}
