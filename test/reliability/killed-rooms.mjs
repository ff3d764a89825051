import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { pathToFileURL } from 'node:url';
import { bundleHost, killRooms, scratchFolder } from './bundle.mjs';

/**
 * Kills the local host again and again while ten sessions draw in one room, and before that several times the process alone
 * that keeps the room, and asks for everything afterwards: no
 * confirmed change may be gone, stand there twice or have another number, and the drawing must be what the changes make.
 * Usage: node test/reliability/killed-rooms.mjs [kills].
 */
const wanted = Number(process.argv[2] || 20);
const folder = scratchFolder();
const host = pathToFileURL(await bundleHost(folder));
const { enterHost, Document, applyBatchToState, parseRoomState } = await import(host);
const start = `import { startHost } from '${host}';
  const { address } = await startHost({ page: '${folder}', folder: '${folder}/files', username: 'ann', port: 0 });
  console.log(address);`;

const confirmed = new Map();
const { nodes } = Document.create().toJSON();
const first = { nodes, assets: {}, comments: null };
const [layer] = nodes.root.children;
const problems = [];
let drawn = 0;
for (let kills = 0; kills <= wanted; kills++) {
  const child = spawn(process.execPath, ['--input-type=module', '-e', start], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const { address, token } = await enterHost(String((await once(child.stdout, 'data'))[0]).trim());
  const ended = once(child, 'exit');
  const ask = async request => {
    const body = JSON.stringify({ room: 'poster', ...request });
    const response = await fetch(`${address}api`, {
      method: 'POST',
      headers: { 'X-Tessary-Token': token },
      body,
    });
    const text = await response.text();
    // Its process was killed: what was to be done is sent again, as sessions do.
    if (response.status === 503) return ask(request);
    if (!response.ok) throw new Error(text);
    return JSON.parse(text);
  };
  if (kills) await compare(ask);
  else await ask({ op: 'create', name: 'Poster', state: first });
  const hunting = setInterval(() => killRooms(child), 300 + Math.random() * 300);
  if (kills < wanted) setTimeout(() => child.kill('SIGKILL'), 50 + Math.random() * 2000);
  else child.kill('SIGKILL');
  await Promise.all(Array.from({ length: 10 }, () => draw(ask)));
  await ended;
  clearInterval(hunting);
}
console.log(`${confirmed.size} changes confirmed, host killed ${wanted} times: ${problems.length} problems`);
for (const problem of problems.slice(0, 10)) console.log(problem);
process.exitCode = problems.length ? 1 : 0;

/** Draws until the host is gone. What was not confirmed may be there or not, and is sent again, as sessions do. */
async function draw(ask) {
  for (;;) {
    const id = `object${++drawn}`;
    const put = { id, type: 'group', name: id.repeat(1 + (drawn % 50)), parent: layer, children: [] };
    const batch = { id: `batch${drawn}`, nodes: [{ id, put }] };
    try {
      for (let times = 0; times < 2; times++) {
        const { seq } = await ask({ op: 'commit', session: 's', batch });
        if ((confirmed.get(batch.id) ?? seq) !== seq) problems.push(`${batch.id} has two numbers`);
        confirmed.set(batch.id, seq);
        if (drawn % 7) break;
      }
    } catch {
      return;
    }
  }
}

async function compare(ask) {
  const { seq, state } = await ask({ op: 'join' });
  for (const [id, number] of confirmed) {
    if (number > seq) problems.push(`${id} had the number ${number}, and the room ends at ${seq}`);
    if (!state.nodes[id.replace('batch', 'object')]) problems.push(`What ${id} drew is gone`);
  }
  if (seq > 1000) return;
  const replayed = parseRoomState(structuredClone(first));
  for (let since = 0; since < seq; ) {
    const { records } = await ask({ op: 'sync', since });
    for (const record of records) {
      if (record.seq !== ++since) problems.push(`${record.seq} stands where ${since} belongs`);
      const number = confirmed.get(record.batch.id);
      if (number && number !== record.seq) problems.push(`${record.batch.id} has moved`);
      applyBatchToState(replayed, record.batch);
    }
    if (!records.length) throw new Error(`Nothing after ${since} of ${seq}`);
  }
  if (JSON.stringify(replayed.nodes.get(layer)) !== JSON.stringify(state.nodes[layer]))
    problems.push('The drawing is not what its changes make');
}
