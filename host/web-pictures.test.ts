import { networkInterfaces } from 'node:os';
import { expect, test } from 'vitest';
import { type Call, Routes } from './routes';
import { addPicturesOfTheWeb, isOnOpenWeb } from './web-pictures';

test('only the open web is asked, whatever the number is written as', () => {
  const own = Object.values(networkInterfaces()).flatMap(list => (list ?? []).map(({ address }) => address));
  const closed = [
    '127.0.0.1',
    '0.0.0.0',
    '10.1.2.3',
    '172.31.0.1',
    '192.168.1.1',
    '169.254.169.254',
    '100.64.0.1',
    '224.0.0.1',
    '255.255.255.255',
    '::',
    '::1',
    '::ffff:127.0.0.1',
    '::ffff:8.8.8.8',
    'fe80::1',
    'fc00::1',
    'ff02::1',
    '64:ff9b::7f00:1',
    '2002:7f00:1::',
    '2001:0:1::',
    'localhost',
    '',
  ];
  expect([...closed, ...own].filter(isOnOpenWeb)).toEqual([]);
  const open = ['8.8.8.8', '172.32.0.1', '193.0.0.1', '2a00:1450:4001::1', '2606:4700::1111'];
  expect(open.filter(isOnOpenWeb)).toEqual(open);
});

test.each([
  'http://pictures.example/a.png',
  'file:///etc/passwd',
  'a.png',
  'https://127.0.0.1/a.png',
  'https://localhost/a.png',
  'https://[::1]/a.png',
  'https://2130706433/',
  'https://0x7f.1/',
])('%s is refused', async address => {
  const routes = new Routes();
  addPicturesOfTheWeb(routes);
  const call = { person: {}, query: new URLSearchParams({ address }) } as unknown as Call;
  await expect(routes.operation('POST', '/host/web-picture')!(call)).rejects.toMatchObject({
    status: 502,
    message: `Could not load ${address}`,
  });
});
