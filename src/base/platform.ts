/** Whether `Mod` means Command, which is so on macOS, iPadOS and iOS. */
export const IS_MAC =
  typeof navigator !== 'undefined' &&
  /mac|iphone|ipad|ipod/i.test(navigator.platform || navigator.userAgent || '');
