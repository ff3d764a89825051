import { escapeMarkup } from '../../../base/escape-markup';
import type { FileInfo } from '../../../files/info/file-info';
import type { Markup } from '../../export-hooks';
import { DUBLIN_CORE, RDF } from '../metadata-names';

/** Returns a document's description and its `metadata` element, each on its own line. */
export function svgMetadata(info: FileInfo, title: string | undefined, line: string): Markup {
  const items = [
    ...elements('title', title),
    ...elements('creator', info.author),
    ...elements('description', info.description),
    ...elements('subject', info.keywords),
    ...elements('rights', info.copyright),
    ...elements('source', info.copyrightUrl),
  ];
  const description = info.description ? `${line}<desc>${escapeMarkup(info.description)}</desc>` : '';
  if (!items.length) return description;
  const record = `<rdf:RDF xmlns:rdf="${RDF}" xmlns:dc="${DUBLIN_CORE}"><rdf:Description>${items.join('')}</rdf:Description></rdf:RDF>`;
  return `${description}${line}<metadata>${record}</metadata>`;
}

function elements(name: string, values: string | readonly string[] | undefined): Markup[] {
  return [values ?? []]
    .flat()
    .filter(Boolean)
    .map(value => `<dc:${name}>${escapeMarkup(value)}</dc:${name}>`);
}
