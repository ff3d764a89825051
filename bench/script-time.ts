const requestFrame = window.requestAnimationFrame.bind(window);

/** Runs moves of the pointer, each of them shown, and answers how long scripts ran for one on average. */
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
