import { buildElement } from '../ui/build-element';

/** Shows the name of the platform, as a link if the hosting page provides an address. */
export function platformLink(): HTMLElement {
  const text = 'Powered by Cirrane';
  const href = document.querySelector<HTMLMetaElement>('meta[name="platform-site"]')?.content;
  if (!href || !/^https?:/.test(href)) return buildElement('span.platform', text);
  return buildElement('a.platform', { href, target: '_blank', rel: 'noopener' }, text);
}
