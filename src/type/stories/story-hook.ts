import type { App } from '../../shell/app/app';
import { docOfNode } from '../attributes/type-targets';
import { TextEngineHooks } from '../engine/hooks';
import { storyFrames } from './story-frames';

/** Lets the engine set stories through the threads of open documents. */
export function installStoryHook(app: App): void {
  TextEngineHooks.story = node => {
    const doc = docOfNode(app, node);
    const frames = doc ? storyFrames(doc, node).filter(({ kind }) => kind === 'area') : [];
    return frames.length > 1 ? frames.map(frame => (frame.id === node.id ? node : frame)) : null;
  };
}
