import { EventEmitter } from 'node:events';
import type { ServerResponse } from 'node:http';
import { expect, test } from 'vitest';
import { jsonAnswers } from './json-answers';

test('large answers are refused while others wait for readers, until these have read or gone', () => {
  const send = jsonAnswers(500_000);
  const response = (destroyed = false) => {
    const sent = Object.assign(new EventEmitter(), {
      destroyed,
      writeHead: () => sent,
      write: () => true,
      end: () => sent,
    });
    return sent as unknown as ServerResponse;
  };
  const [drawing, note] = ['x'.repeat(200_000), 'x'];
  const first = response();
  for (const each of [first, response(), response(true)]) send(each, drawing);
  expect(() => send(response(), drawing)).toThrow('fetching');
  send(response(), note);
  first.emit('close');
  send(response(), drawing);
});
