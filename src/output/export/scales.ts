/** Describes one file that is written for each exported item. */
export interface ExportScale {
  /** Pixels per point. */
  scale: number;
  /** Appended to the item's name in the file name. */
  suffix: string;
  /** A format key from the list that contains this row. */
  format: string;
}

/** The scales offered in menus. */
export const SCALES: readonly number[] = [0.5, 0.75, 1, 1.5, 2, 3, 4];

/** Returns the conventional file name suffix of a scale, such as `@2x`. */
export const scaleSuffix = (scale: number): string => (scale === 1 ? '' : `@${scale}x`);

/** Vector formats have no pixel scale. */
export const hasScale = (format: string): boolean => format !== 'svg' && format !== 'pdf';

const png = (scale: number, suffix: string): ExportScale => ({ scale, suffix, format: 'png' });

/** The scales that iOS and Android apps need. */
export const DEVICE_SCALES: Readonly<Record<'ios' | 'android', readonly ExportScale[]>> = {
  ios: [png(1, ''), png(2, '@2x'), png(3, '@3x')],
  android: [
    png(0.75, '-ldpi'),
    png(1, '-mdpi'),
    png(1.5, '-hdpi'),
    png(2, '-xhdpi'),
    png(3, '-xxhdpi'),
    png(4, '-xxxhdpi'),
  ],
};
