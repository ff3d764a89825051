import type { App } from '../shell/app/app';
import { hasCloudStorage } from './file-locations';
import { makeCloudBackend } from './store/cloud-backend';
import { hasOriginPrivateFS, makeOriginPrivateBackend } from './store/private-backend';
import type { StorageBackend } from './store/storage-backend';

/**
 * Where the program keeps documents beside the user's files: the user's cloud first, then the page's own file system,
 * which goes with the browser's data. Signing in or out changes the answer; without either it is empty.
 */
export function lastingBackends(app: App): StorageBackend[] {
  return [
    ...(hasCloudStorage(app) ? [makeCloudBackend(app.cirrane!)] : []),
    ...(hasOriginPrivateFS() ? [makeOriginPrivateBackend()] : []),
  ];
}
