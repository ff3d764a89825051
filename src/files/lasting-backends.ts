import type { App } from '../shell/app/app';
import { hasCloudStorage } from './file-locations';
import { makeCloudBackend } from './store/cloud-backend';
import { hasOriginPrivateFS, makeOriginPrivateBackend } from './store/private-backend';
import type { StorageBackend } from './store/storage-backend';

/**
 * Returns where to store documents that aren't the user's files: in the user's cloud, then in the page's
 * private file system, which is lost with the browser's data. Changes when the user signs in or out, and may
 * be empty.
 */
export function lastingBackends(app: App): StorageBackend[] {
  return [
    ...(hasCloudStorage(app) ? [makeCloudBackend(app.cirrane!)] : []),
    ...(hasOriginPrivateFS() ? [makeOriginPrivateBackend()] : []),
  ];
}
