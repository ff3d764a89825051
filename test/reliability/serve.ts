export { startHost } from '../../host/server';
export { applyBatchToState, parseRoomState } from '../../src/collab/protocol/room-state';
export { Document } from '../../src/core/document/document';
export { enterHost } from '../fixtures/enter-host';
