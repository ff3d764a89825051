/**
 * Allocates the memory for one picture and releases it all at once, so that nothing of a damaged picture
 * remains for the next one. The memory starts after the tables in the module's first pages.
 */
let start: usize = 0;
let top: usize = 0;

/** Memory below this address was used before, so it may not be zero. */
let used: usize = 0;

/** Allocates zeroed memory. Traps if there is none left. */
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

/** Returns the start of the free memory. */
export function mark(): usize {
  return top;
}

/** Releases everything allocated since a mark. 0 releases everything; use it before each picture. */
export function release(at: usize): void {
  if (!start) start = used = (memory.size() as usize) << 16;
  top = at ? at : start;
}
