import type { ImageNode, Node } from '../../../core/document/node';
import type { Editor } from '../../../core/editor/editor';
import { selectedImages } from '../../../live/trace/trace-object';

declare module '../../../core/document/node' {
  interface NodeBase {
    /** On a frame that shows how far an image is to be expanded: the id of that image. */
    expandFrame?: string;
  }
}

/** The selected image, if there is just one that may be changed. */
export function singleUnlockedImage(editor: Editor | null): ImageNode | null {
  const [image, ...others] = selectedImages(editor);
  return image && !others.length && !editor!.doc.isLocked(image.id) ? image : null;
}

/** The image to be expanded, and what shows how far: a frame made for it, or any closed path selected together with it. */
export function expandFrameTarget(editor: Editor | null): { image: ImageNode; frame: Node } | null {
  if (!editor) return null;
  const { doc } = editor;
  const nodes = editor.topSelection().map(id => doc.get(id)!);
  const selected = selectedImages(editor)[0];
  const frame =
    nodes.find(({ expandFrame }) => expandFrame) ??
    (selected && nodes.find(node => node.type === 'path' && node.closed));
  const image = selected ?? doc.get(frame?.expandFrame ?? '');
  return frame && image?.type === 'image' && !doc.isLocked(image.id) ? { image, frame } : null;
}
