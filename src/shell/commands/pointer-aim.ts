interface Point {
  x: number;
  y: number;
}

/**
 * Returns true if a pointer moving from `from` to `to` is heading for a box beside it. Keeps a submenu open
 * while the pointer moves toward it diagonally.
 */
export function aimsAt(box: DOMRect, from: Point, to: Point): boolean {
  const onRight = box.left + box.right > 2 * from.x;
  const edge = onRight ? box.left : box.right;
  const distance = Math.abs(edge - from.x);
  const moved = onRight ? to.x - from.x : from.x - to.x;
  if (moved <= 0 || distance <= 0) return false;
  const reached = from.y + ((to.y - from.y) * distance) / moved;
  return reached >= box.top && reached <= box.bottom;
}
