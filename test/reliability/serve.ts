export { startHost } from '../../host/server';
export { Document } from '../../src/core/document/document';
export { applyBatchToState, parseRoomState } from '../../src/engines/sharing/room-state';
export { enterHost } from '../fixtures/enter-host';
