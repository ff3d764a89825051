import { declarePreferences } from '../../core/document/preferences';
import type { App } from '../../shell/app/app';
import { GRAPH_DEFAULTS, type StoredGraphOptions } from './graph-record';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The plot area that was entered last, in points. */
    lastGraphSize: { w: number; h: number };
    /** What new graphs look like. */
    graphOptions: StoredGraphOptions | undefined;
  }
}

declarePreferences({ lastGraphSize: { w: 250, h: 150 } });

/** The options that a new graph begins with. */
export function newGraphOptions({ prefs }: App): StoredGraphOptions {
  return lookOf(prefs.get('graphOptions') ?? {});
}

/** Has new graphs look like this one. */
export function rememberLook({ prefs }: App, options: StoredGraphOptions): void {
  prefs.set('graphOptions', lookOf(options));
}

/** An axis from 0 to 100 or a currency belongs to its numbers: the next graph has others. */
function lookOf({ value, ...options }: StoredGraphOptions): StoredGraphOptions {
  const { tickLength, tickCount } = { ...GRAPH_DEFAULTS.value, ...value };
  return { ...options, value: { tickLength, tickCount }, series: {} };
}
