import { escapeMarkup } from '../../../base/escape-markup';
import type { FileInfo } from '../../../files/info/file-info';
import type { Markup } from '../../export-hooks';

const RDF = 'http://www.w3.org/1999/02/22-rdf-syntax-ns#';
const DUBLIN_CORE = 'http://purl.org/dc/elements/1.1/';

/** The description of a document and its catalogue record, each on its own line. */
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
