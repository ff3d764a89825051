import { type FileInfo, fileInfoOf } from '../../../files/info/file-info';
import type { ImportTree } from '../../import-types';
import { DUBLIN_CORE, RDF } from '../metadata-names';
import { spokenIn } from '../spoken-texts';

/** The default name of an artboard, which this program exports as the title if there is no other. */
const NAMELESS = /^Artboard \d+$/;

/** Returns a file's title, description and metadata as File Info. */
export function aboutFile(svg: Element): ImportTree['about'] {
  const { title, desc: description, attributes } = spokenIn(svg)?.spoken ?? {};
  const { title: recordedTitle, ...record } = recorded(svg);
  const name = [title, recordedTitle].find(text => text && !NAMELESS.test(text));
  const info = { ...(name && { title: name }), ...record, ...(description && { description }) };
  return { ...(Object.keys(info).length && { info }), ...(attributes && { spoken: { attributes } }) };
}

/** Returns the metadata record of a file, such as author, subject and license. Later exports must keep it. */
function recorded(svg: Element): FileInfo {
  const record = [...svg.children].find(({ localName }) => localName === 'metadata');
  if (!record) return {};
  const texts = (name: string) =>
    [...record.getElementsByTagNameNS(DUBLIN_CORE, name)]
      // The name of a person is a `title`, too, but not that of the drawing.
      .filter(({ parentElement }) => parentElement?.localName !== 'Agent')
      .flatMap(element => {
        const items = [...element.getElementsByTagNameNS(RDF, 'li')];
        return (items.length ? items : [element]).map(each => each.textContent.replace(/\s+/g, ' ').trim());
      });
  const [license] = record.getElementsByTagNameNS('*', 'license');
  const addresses = [license?.getAttributeNS(RDF, 'resource') ?? '', ...texts('source')];
  return fileInfoOf({
    title: texts('title')[0],
    author: texts('creator').join(';'),
    description: texts('description')[0],
    keywords: texts('subject').join(';'),
    copyright: texts('rights')[0],
    copyrightUrl: addresses.find(text => /^https?:/i.test(text)),
  });
}
