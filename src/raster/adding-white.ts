const PAINTERS = ['fill', 'stroke', 'fillText', 'strokeText'] as const;

/**
 * Has opaque white added to what it covers while something is drawn. A shape covers only a part of the pixels along its
 * edge: painted over another one with the same edge, it leaves a gray line of that, and added to it, nothing. For plates,
 * on which white is room for other inks.
 */
export function addingWhite(context: CanvasRenderingContext2D, draw: () => void): void {
  // All drawing goes through these methods, which then lie over those that every context has.
  const own = context as unknown as Partial<Record<string, (...given: unknown[]) => void>>;
  for (const name of PAINTERS) {
    const paint = own[name]!;
    own[name] = (...given) => {
      const style = name.startsWith('fill') ? context.fillStyle : context.strokeStyle;
      const adds =
        style === '#ffffff' &&
        context.globalAlpha === 1 &&
        context.globalCompositeOperation === 'source-over';
      if (adds) context.globalCompositeOperation = 'lighter';
      paint.apply(context, given);
      if (adds) context.globalCompositeOperation = 'source-over';
    };
  }
  try {
    draw();
  } finally {
    for (const name of PAINTERS) delete own[name];
  }
}
