/*
 * Asks how actions are played and stores the answer as the `actionPlayback` preference, starting
 * from the values stored there.
 */
import type { App } from '../../shell/app/app';
import type { PlaybackOptions } from './action-records';

export async function askPlayback(app: App): Promise<void> {
  const { mode, pause } = app.prefs.get('actionPlayback');
  const answer = await app.dialogs.form<PlaybackOptions>({
    title: 'Playback Options',
    fields: [
      {
        key: 'mode',
        label: 'Performance',
        type: 'radio',
        value: mode,
        options: [
          { value: 'accelerated', label: 'Accelerated' },
          { value: 'step', label: 'Step by Step' },
          { value: 'pause', label: 'Pause between steps' },
        ],
      },
      {
        key: 'pause',
        label: 'Pause for (seconds)',
        type: 'number',
        value: pause,
        min: 0,
        max: 60,
        // Follows the mode chosen in the open form, not the stored one that the outer `mode`
        // holds.
        disabled: ({ mode }) => mode !== 'pause',
      },
    ],
  });
  // Without an answer, the stored options stay unchanged.
  if (answer) app.prefs.set('actionPlayback', { mode: answer.mode, pause: answer.pause });
}
