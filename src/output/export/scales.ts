/** One file of each exported thing. */
export interface ExportScale {
  /** Pixels of a point. */
  scale: number;
  /** Follows the name of the thing in the name of the file. */
  suffix: string;
  /** A key among the formats of the list that it stands in. */
  format: string;
}

/** The scales that are offered. */
export const SCALES: readonly number[] = [0.5, 0.75, 1, 1.5, 2, 3, 4];

/** The suffix by which programs know the scale of a picture. */
export const scaleSuffix = (scale: number): string => (scale === 1 ? '' : `@${scale}x`);

/** Drawings have no pixels that a scale could count. */
export const hasScale = (format: string): boolean => format !== 'svg' && format !== 'pdf';

const png = (scale: number, suffix: string): ExportScale => ({ scale, suffix, format: 'png' });

/** What apps need for the screens of their devices. */
export const DEVICE_SCALES: Readonly<Record<'ios' | 'android', readonly ExportScale[]>> = {
  ios: [png(1, ''), png(2, '@2x'), png(3, '@3x')],
  android: [
    ...[png(0.75, '-ldpi'), png(1, '-mdpi'), png(1.5, '-hdpi')],
    ...[png(2, '-xhdpi'), png(3, '-xxhdpi'), png(4, '-xxxhdpi')],
  ],
};
