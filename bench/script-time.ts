const requestFrame = window.requestAnimationFrame.bind(window);

/** Runs and draws pointer moves. Returns the average script time of a move. */
export async function scriptTime(moves: number, move: (n: number) => void): Promise<number> {
  let spent = 0;
  const timed = (run: () => void) => {
    const start = performance.now();
    run();
    spent += performance.now() - start;
  };
  window.requestAnimationFrame = callback => requestFrame(time => timed(() => callback(time)));
  for (let n = 0; n < moves; n++) {
    timed(() => move(n));
    await new Promise(resolve => requestFrame(resolve));
  }
  window.requestAnimationFrame = requestFrame;
  return spent / moves;
}
