import type { ImageNode, Node } from '../../../core/document/node';
import type { Editor } from '../../../core/editor/editor';
import { selectedImages } from '../../../live/trace/trace-object';

declare module '../../../core/document/node' {
  interface NodeBase {
    /** Marks a frame that shows how far to expand an image. The value is that image's id. */
    expandFrame?: string;
  }
}

/** Returns the selected image if there is only one and it is unlocked. */
export function singleUnlockedImage(editor: Editor | null): ImageNode | null {
  const [image, ...others] = selectedImages(editor);
  return image && !others.length && !editor!.doc.isLocked(image.id) ? image : null;
}

/** Returns the image to expand and the shape that marks the area: its frame, or a selected closed path. */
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
