import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { smallButton } from '../../shell/ui/small-controls';
import { defineGraphDesign } from './define-design';
import './graph-data.css';
import { type GraphDesign, graphDesigns, nextGraphDesignName, unusedGraphDesigns } from './graph-designs';
import { isGraph } from './graph-record';

/** Opens the dialog that manages graph designs. Each of its actions is a separate undo step. */
export async function openGraphDesignDialog(app: App): Promise<boolean> {
  const { editor } = app;
  if (!editor) return false;
  const { doc } = editor;
  let chosen = graphDesigns(doc)[0]?.id;
  const list = buildElement('select', {
    id: 'graph-design-list',
    'aria-label': 'Designs',
    onchange: () => {
      chosen = list.value;
      show();
    },
  });
  const note = buildElement('p.graph-data-status', { role: 'status' });
  const design = () => graphDesigns(doc).find(({ id }) => id === chosen);
  const artwork = () =>
    editor
      .topSelection()
      .filter(id => !isGraph(doc.get(id)) && !doc.isLocked(id) && doc.get(id)?.type !== 'layer');

  const actions: [label: string, isPossible: () => unknown, run: () => unknown][] = [
    [
      'New Design',
      () => artwork().length,
      () => {
        const name = nextGraphDesignName(doc);
        const made = doc.transact('New Design', () => defineGraphDesign(doc, artwork(), name));
        chosen = made?.id ?? chosen;
        return made && `${made.name} made from the selection.`;
      },
    ],
    [
      'Rename...',
      design,
      async () => {
        const answer = await app.dialogs.form<{ name: string }>({
          title: 'Rename Design',
          fields: [{ key: 'name', label: 'Name', value: design()!.name }],
        });
        const name = answer?.name.trim();
        if (name) replace('Rename Design', each => (each.id === chosen ? { ...each, name } : each));
      },
    ],
    [
      'Paste Design',
      design,
      () => {
        const target = editor.drawTarget();
        if (!target || !editor.canDrawInTarget()) return 'The target layer is locked or hidden.';
        const { root, nodes } = design()!;
        doc.transact('Paste Design', () =>
          editor.select([doc.importSubtree({ root, nodes }, target.parentId, target.index).id]),
        );
        return 'A copy of the design was placed in the document.';
      },
    ],
    [
      'Delete',
      design,
      () => {
        replace('Delete Design', each => (each.id === chosen ? [] : each));
        chosen = graphDesigns(doc)[0]?.id;
      },
    ],
    [
      'Find Unused',
      () => unusedGraphDesigns(doc).length,
      () => {
        const unused = unusedGraphDesigns(doc);
        chosen = unused[0].id;
        const [count, verb] = unused.length === 1 ? ['1 design', 'is'] : [`${unused.length} designs`, 'are'];
        return `${count} ${verb} not used by any graph.`;
      },
    ],
  ];
  const replace = (label: string, change: (design: GraphDesign) => GraphDesign | GraphDesign[]) =>
    doc.transact(label, () => doc.updateRoot({ graphDesigns: graphDesigns(doc).flatMap(change) }));
  const buttons = actions.map(([label, , run]) =>
    smallButton(label, async () => {
      note.textContent = String((await run()) ?? '');
      show();
    }),
  );
  const show = () => {
    const designs = graphDesigns(doc);
    list.size = Math.min(8, Math.max(4, designs.length));
    list.replaceChildren(
      ...designs.map(({ id, name }) => buildElement('option', { value: id, selected: id === chosen }, name)),
    );
    if (!designs.length) note.textContent = 'No designs yet. New Design makes one from the selected artwork.';
    for (const [i, [, isPossible]] of actions.entries()) buttons[i].disabled = !isPossible();
  };
  show();
  await app.dialogs.open({
    title: 'Graph Design',
    className: 'wide',
    body: buildElement(
      'div.graph-designs',
      buildElement('label', { for: list.id }, 'Designs'),
      list,
      buildElement('div.graph-data-tools', buttons),
      note,
    ),
    buttons: [{ label: 'Done', primary: true }],
  });
  return true;
}
