import { buildElement } from '../ui/build-element';

/** Names the platform; the page that hosts the program says where the link leads, else it is plain text. */
export function platformLink(): HTMLElement {
  const text = 'Powered by Cirrane';
  const href = document.querySelector<HTMLMetaElement>('meta[name="platform-site"]')?.content;
  if (!href || !/^https?:/.test(href)) return buildElement('span.platform', text);
  return buildElement('a.platform', { href, target: '_blank', rel: 'noopener' }, text);
}
