/** Data types for the ids of dragged tools, by where the drag starts. */
export const FROM_DRAWER = 'text/x-tq-tool';
export const FROM_TOOLBAR = 'text/x-tq-toolbar';

/** Attaches a tool to a drag. */
export function carryTool(event: DragEvent, type: string, id: string): void {
  event.dataTransfer!.setData(type, id);
  event.dataTransfer!.effectAllowed = 'move';
}

/** Accepts dropped tools of some data types and highlights the element meanwhile. */
export function acceptTools(el: HTMLElement, types: readonly string[], take: (id: string) => unknown): void {
  const carried = (event: DragEvent) => types.find(type => event.dataTransfer?.types.includes(type));
  el.addEventListener('dragover', event => {
    if (!carried(event)) return;
    event.preventDefault();
    el.classList.add('drop-target');
  });
  el.addEventListener('dragleave', event => {
    if (!el.contains(event.relatedTarget as Node | null)) el.classList.remove('drop-target');
  });
  el.addEventListener('drop', event => {
    el.classList.remove('drop-target');
    const type = carried(event);
    if (!type) return;
    event.preventDefault();
    take(event.dataTransfer!.getData(type));
  });
}
