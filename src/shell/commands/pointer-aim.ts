interface Point {
  x: number;
  y: number;
}

/**
 * Whether a pointer that moved from one point to the other is on its way to a box beside it: it lies between the
 * lines from where it was to the near corners of the box.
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
