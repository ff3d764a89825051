/*
 * Builds a style reference from the selection: up to six colors and a short description. The
 * colors come from the recolor targets. The description comes from the chat service if the
 * selection has a picture with its own data, and otherwise from how the targets are painted.
 */
import type { Editor } from '../../core/editor/editor';
import { collectColors, selectedColorTargets } from '../../paint/recolor/recolor-nodes';
import { askChat, type GenerativeProvider } from '../service/access';
import { cleanAnswer } from '../service/answers';
import { isAbortError } from '../service/failures';
import type { StyleReference } from './picture-prompt';

const STYLE_DESCRIPTION_PROMPT =
  'Describe the visual style of this picture in one sentence of at most 35 words for an artist: technique, shapes, line quality, shading and color mood. Do not describe the subject.';

/**
 * Counted in characters. The 35 words in the prompt are only a request, so the answer is also cut
 * here.
 */
const LONGEST_DESCRIPTION = 400;

/** Returns the colors and style of the selection. The service describes the style of pictures. */
export async function readSelectionStyle(
  editor: Editor,
  provider: GenerativeProvider,
  signal: AbortSignal,
): Promise<StyleReference | null> {
  const { doc } = editor;
  const nodes = editor.topSelection().flatMap(id => doc.get(id) ?? []);
  if (!nodes.length) return null;
  const targets = selectedColorTargets(editor);
  const colors = collectColors(targets)
    .slice(0, 6)
    .map(({ color }) => color);
  // Looks at the top selected objects only, so a picture inside a selected group isn't described.
  const image = nodes.find(node => node.type === 'image');
  const asset = image && doc.assets.get(image.asset);
  let description = '';
  if (asset && !asset.external)
    try {
      const answer = await askChat(provider, STYLE_DESCRIPTION_PROMPT, { signal, image: asset.data });
      description = cleanAnswer(answer).slice(0, LONGEST_DESCRIPTION);
    } catch (error) {
      // Cancelling must reach the caller. After other failures the description stays empty, and
      // the stroke check below still runs.
      if (isAbortError(error)) throw error;
      // Without a description, the colors are still a useful reference.
    }
  // Strokes must be a strict majority: 3 of 5 targets count as line art, 2 of 4 don't.
  const lines = targets.filter(({ fill, stroke }) => stroke && !fill);
  if (!description && lines.length > targets.length / 2)
    description = 'line art drawn with strokes, no fills';
  return colors.length || description ? { colors, description } : null;
}
