export { startHost } from '../../host/server';
