const SVG = 'http://www.w3.org/2000/svg';

/** Creates an SVG element. Attributes that are null or undefined are ignored. */
export function svgElement<Tag extends keyof SVGElementTagNameMap>(
  tag: Tag,
  attributes: Readonly<Record<string, string | number | null | undefined>>,
  ...children: Element[]
): SVGElementTagNameMap[Tag] {
  const element = document.createElementNS(SVG, tag);
  for (const [name, value] of Object.entries(attributes))
    if (value != null) element.setAttribute(name, String(value));
  element.append(...children);
  return element;
}
