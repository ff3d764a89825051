import { type FileInfo, fileInfoOf } from '../../../files/info/file-info';
import type { ImportTree } from '../../import-types';
import { DUBLIN_CORE, RDF } from '../metadata-names';
import { spokenIn } from '../spoken-texts';

/** What this program calls an artboard that has no name yet, and writes as the title of its files. */
const NAMELESS = /^Artboard \d+$/;

/** Title and description of a drawing are those of File Info, and so is what its catalogue record says. */
export function aboutFile(svg: Element): ImportTree['about'] {
  const { title, desc: description, attributes } = spokenIn(svg)?.spoken ?? {};
  const { title: recordedTitle, ...record } = recorded(svg);
  const name = [title, recordedTitle].find(text => text && !NAMELESS.test(text));
  const info = { ...(name && { title: name }), ...record, ...(description && { description }) };
  return { ...(Object.keys(info).length && { info }), ...(attributes && { spoken: { attributes } }) };
}

/** Who made a drawing, what it is about and who may use it: whoever passes it on is held to keep that. */
function recorded(svg: Element): FileInfo {
  const record = [...svg.children].find(({ localName }) => localName === 'metadata');
  if (!record) return {};
  const texts = (name: string) =>
    [...record.getElementsByTagNameNS(DUBLIN_CORE, name)]
      // The name of a person is the title of a record in this one.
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
