/** Adds a hook to a registry. Answers how to take it out again. */
export function plug<H>(list: H[] | Set<H>, hook: H): () => void {
  if (list instanceof Set) {
    list.add(hook);
    return () => void list.delete(hook);
  }
  list.push(hook);
  return () => {
    const index = list.indexOf(hook);
    if (index >= 0) list.splice(index, 1);
  };
}

/**
 * Stands in a registry for a hook whose module comes later, and has whatever members that one has then. Passing them on
 * one by one would lose the one that is forgotten.
 */
export function lateHook<H extends object>(arrived: () => H | undefined): Partial<H> {
  return new Proxy<Partial<H>>({}, { get: (_, member) => arrived()?.[member as keyof H] });
}

/** One `wrap` of a member: what it found there, and what it makes of that. */
interface Layer {
  earlier: unknown;
  change(earlier: unknown): unknown;
}

const layersOf = new WeakMap<object, Map<PropertyKey, Layer[]>>();

/**
 * Puts something around a member of an object: `change` gets what was there and answers what takes its place.
 * An earlier function may be called without its object. Answers how to take the wrapping out again, in whichever
 * order; the wrappings above it are then made anew around what was below.
 */
export function wrap<O extends object, K extends keyof O>(
  owner: O,
  name: K,
  change: (earlier: O[K]) => O[K],
): () => void {
  const members = layersOf.get(owner) ?? new Map<PropertyKey, Layer[]>();
  layersOf.set(owner, members);
  const layers = members.get(name) ?? [];
  members.set(name, layers);

  const layer = { earlier: owner[name], change } as Layer;
  const put = ({ earlier, change }: Layer): void => {
    owner[name] = change(typeof earlier === 'function' ? earlier.bind(owner) : earlier) as O[K];
  };
  layers.push(layer);
  put(layer);
  return () => {
    const index = layers.indexOf(layer);
    if (index < 0) return;
    layers.splice(index, 1);
    owner[name] = layer.earlier as O[K];
    for (const above of layers.slice(index)) {
      above.earlier = owner[name];
      put(above);
    }
  };
}
