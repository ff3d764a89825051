const PAINTERS = ['fill', 'stroke', 'fillText', 'strokeText'] as const;

/**
 * Runs `draw` with opaque white added to the colors below instead of painted over them. Antialiased white
 * painted over a shape with the same edge would leave a gray line. Used for plates, on which white makes room
 * for other inks.
 */
export function addingWhite(context: CanvasRenderingContext2D, draw: () => void): void {
  // All drawing uses these methods. Overriding them on this context hides the prototype's methods.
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
