import type { FormField } from '../../shell/ui/dialog-types';

export interface ToolSettings {
  /** The fields with their current values. */
  fields: FormField[];
  set(key: string, value: unknown): void;
}

declare module '../../editing/gestures/tool' {
  interface Tool {
    /** Returns the settings for the Properties panel, which shows them while nothing is selected. */
    settings?(): ToolSettings;
  }
}
