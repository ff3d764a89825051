/**
 * The memory of one picture: handed out in one direction and given back all at once, so that nothing of a damaged
 * picture is left for the next one. It begins behind the tables, which fill the module's first pages.
 */
let start: usize = 0;
let top: usize = 0;

/** Below this, memory was used before and isn't zero any more. */
let used: usize = 0;

/** Memory that is all zero. The module ends where there is no more. */
export function take(bytes: u32): usize {
  const at = top;
  const end = (at + bytes + 15) & ~15;
  if (end < at) unreachable();
  const pages = ((end + 0xffff) >>> 16) as i32;
  if (pages > memory.size() && memory.grow(max(pages - memory.size(), min(memory.size(), 256))) < 0) {
    if (memory.grow(pages - memory.size()) < 0) unreachable();
  }
  if (at < used) memory.fill(at, 0, min(end, used) - at);
  used = max(used, end);
  top = end;
  return at;
}

/** Where the free memory begins. */
export function mark(): usize {
  return top;
}

/** Gives back all that was taken since a mark; 0 gives back everything, which every picture begins with. */
export function release(at: usize): void {
  if (!start) start = used = (memory.size() as usize) << 16;
  top = at ? at : start;
}
