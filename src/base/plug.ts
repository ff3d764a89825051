/** Adds a hook to a registry. Returns a function that removes it. */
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
 * Returns a placeholder for a hook whose module is loaded later. It forwards all members, so that none can be
 * forgotten.
 */
export function lateHook<H extends object>(arrived: () => H | undefined): Partial<H> {
  return new Proxy<Partial<H>>({}, { get: (_, member) => arrived()?.[member as keyof H] });
}

/** One call of `wrap`: the member that it found, and its `change`. */
interface Layer {
  earlier: unknown;
  change(earlier: unknown): unknown;
}

const layersOf = new WeakMap<object, Map<PropertyKey, Layer[]>>();

/**
 * Replaces a member of an object by the result of `change`, which gets the previous value. Previous functions
 * can be called without their object. Returns a function that removes the wrapper. Wrappers can be removed in
 * any order; those added later are then applied again.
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
