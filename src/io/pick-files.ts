import { pickWithInput } from '../files/pick-files';

/** What can be placed, for the browser's own dialog. */
export const PLACE_ACCEPT = [
  '.svg,.svgz,image/svg+xml,.png,.jpg,.jpeg,.webp,.gif,image/png,image/jpeg,image/webp,image/gif',
  '.pdf,application/pdf,.ai,.eps,.epsf,.ps,application/postscript,.dxf,.tif,.tiff,image/tiff,.bmp,image/bmp,.psd',
].join();

/** Lets the user choose files to place from this device; an empty list when the dialog is cancelled. */
export const pickFiles = (): Promise<File[]> => pickWithInput(PLACE_ACCEPT);
