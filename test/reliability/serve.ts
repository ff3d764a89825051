export { startHost } from '../../host/server';
export { enterHost } from '../fixtures/enter-host';
