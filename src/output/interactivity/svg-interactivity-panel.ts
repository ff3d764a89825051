/*
 * Shows a form that attaches JavaScript handlers to the single selected object, and a list of the
 * handlers it has. The form, list and menu write to the document through setEvent, clearAllEvents
 * or a transaction, and update() then reads the state back from the document. Apart from the text
 * being typed, the panel's own state is a key of the last rendered list, which spares needless
 * rebuilding. Scripts of the document as a whole are edited in a separate dialog.
 */
import { walkArtwork } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { emptyNote, iconButton, selectField } from '../../shell/ui/small-controls';
import { clearAllEvents, documentScripts, eventsOf, SVG_EVENT_ATTRIBUTES, setEvent } from './svg-events';
import './svg-interactivity-panel.css';

/** Edits the event handlers of objects in exported SVG files. */
export class SvgInteractivityPanel extends Panel {
  private readonly event = selectField(
    'Event',
    SVG_EVENT_ATTRIBUTES.map(name => ({ value: name, label: name })),
  );
  private readonly set: HTMLButtonElement = buildElement(
    'button.btn',
    { type: 'button', onclick: () => this.addEvent() },
    'Set Event',
  );
  private readonly code = buildElement('textarea.svg-events-code', {
    rows: 3,
    placeholder: 'JavaScript, e.g. alert(evt.target.id)',
    'aria-label': 'JavaScript for the event',
    spellcheck: 'false',
    // Escape passes through to outer handlers. Other keys stop here, so that typing code doesn't
    // also trigger key handlers further up the page. Ctrl+Enter or Cmd+Enter acts like the Set
    // Event button, and preventDefault keeps the line break out of the text.
    onkeydown: event => {
      if (event.key === 'Escape') return;
      event.stopPropagation();
      if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return;
      event.preventDefault();
      this.addEvent();
    },
  });
  private readonly list = buildElement('div.svg-events-list');
  private readonly scripts: HTMLButtonElement = buildElement(
    'button.btn',
    { type: 'button', onclick: () => void this.app.commands.attempt(() => this.editScripts()) },
    'Document Scripts…',
  );
  /**
   * The JSON key of the list on display. It starts as null, which equals no JSON string, so the
   * first update() renders the list.
   */
  private listed: string | null = null;

  override build(): void {
    this.el.append(
      buildElement(
        'div.svg-events-form',
        buildElement('div.svg-events-row', this.event.el, this.set),
        this.code,
      ),
      this.list,
      buildElement('div.svg-events-foot', this.scripts),
    );
  }

  override update(): void {
    const { editor, target } = this;
    // While editing isn't allowed, inert blocks the whole panel, whatever the separate disabled
    // flags below say.
    this.el.inert = !this.canEdit;
    this.event.el.disabled = this.scripts.disabled = !editor;
    this.set.disabled = this.code.disabled = !target;
    const events = target ? eventsOf(target) : [];
    // The key holds what the list depends on. The editor flag is needed because no document and no
    // selection both lack a target, yet show different notes: [false,null,[]] and [true,null,[]].
    // Returning early on an equal key keeps the existing buttons, and with them the keyboard
    // focus.
    const content = JSON.stringify([!!editor, target?.id, events]);
    if (content === this.listed) return;
    this.listed = content;
    this.list.replaceChildren(this.listOf(target, events));
  }

  /**
   * Reads the state when the menu is requested, and the actions keep that editor and target. The
   * non-null assertions in them rely on disabled entries not being run: a target or a found object
   * implies an editor.
   */
  override menu(): MenuSpec[] {
    const { editor, target } = this;
    const name = this.event.el.value;
    const withEvents = editor ? objectsWithEvents(editor) : [];
    const { links, code } = editor ? documentScripts(editor.doc) : { links: [], code: '' };
    const any = withEvents.length > 0;
    return [
      {
        label: 'Remove Event',
        enabled: !!target && eventsOf(target).some(([each]) => each === name),
        // Empty code removes the handler, as with the trash button in the list. The name is the
        // one chosen in the form, not a row of the list.
        run: () => setEvent(editor!.doc, target!.id, name, ''),
      },
      {
        label: 'Clear Events',
        enabled: !!target?.svgEvents,
        run: () =>
          editor!.doc.transact('Clear Events', () =>
            editor!.doc.update(target!.id, { svgEvents: undefined }),
          ),
      },
      {
        label: 'Clear All Events in Document',
        enabled: any,
        run: () => clearAllEvents(editor!.doc),
      },
      {
        label: 'Select Objects with Events',
        enabled: any,
        run: () => selectObjects(editor!, withEvents),
      },
      '-',
      { label: 'Document Scripts...', enabled: !!editor, run: () => this.editScripts() },
      {
        label: 'Remove All Scripts',
        enabled: links.length > 0 || !!code,
        // Clears the links and the embedded code in one transaction, so that they go together.
        run: () =>
          editor!.doc.transact('Remove Scripts', () =>
            editor!.doc.updateRoot({ svgScripts: undefined, svgScript: undefined }),
          ),
      },
    ];
  }

  /** The selected object, if exactly one is selected. */
  private get target(): Node | null {
    // Gives null for an empty or multiple selection, and also if the selected id is not in the
    // document. With two ids the length test yields false, which the final fallback turns into
    // null.
    const ids = this.editor?.topSelection() ?? [];
    return (ids.length === 1 && this.editor!.doc.get(ids[0])) || null;
  }

  /**
   * Reached from the button and from the key shortcut, so it repeats the checks behind the
   * disabled states. Blank code is ignored rather than treated as removal. The text is cleared
   * after it has been stored.
   */
  private addEvent(): void {
    const { editor, target } = this;
    const code = this.code.value.trim();
    if (!editor || !target || !code) return;
    setEvent(editor.doc, target.id, this.event.el.value, code);
    this.code.value = '';
  }

  /**
   * The order of the checks matters: without an editor there is no target either, so the missing
   * document has to be reported first.
   */
  private listOf(target: Node | null, events: readonly [string, string][]): HTMLElement {
    if (!this.editor) return emptyNote('Open a document to add interactivity.');
    if (!target) return emptyNote('Select one object to give it event handlers for SVG export.');
    if (!events.length) return emptyNote('No events. Choose an event, type JavaScript and Set Event.');
    return buildElement(
      'ul',
      { 'aria-label': 'Events on the selected object' },
      events.map(([name, code]) =>
        buildElement(
          'li',
          buildElement(
            'button.svg-event',
            { type: 'button', 'aria-label': `Edit ${name}`, onclick: () => this.edit(name, code) },
            name,
          ),
          buildElement('code', code),
          iconButton('trash', `Remove ${name}`, () => {
            if (this.editor) setEvent(this.editor.doc, target.id, name, '');
          }),
        ),
      ),
    );
  }

  /**
   * Copies the handler into the form. The document stays unchanged until the user sets the event.
   */
  private edit(name: string, code: string): void {
    this.event.set(name);
    this.code.value = code;
    this.code.focus();
  }

  /**
   * Keeps the document from before the dialog opens, so the answer goes to that one even if
   * another becomes active meanwhile. The links and code read here also serve as the baseline for
   * finding changes.
   */
  private async editScripts(): Promise<void> {
    const { editor } = this;
    if (!editor) return;
    const { doc } = editor;
    const { links, code } = documentScripts(doc);
    const answer = await this.app.dialogs.form<{ links: string; code: string }>({
      title: 'Document Scripts',
      fields: [
        {
          key: 'links',
          label: 'Linked script files',
          type: 'textarea',
          value: links.join('\n'),
          rows: 3,
          placeholder: 'One script URL per line',
        },
        {
          key: 'code',
          label: 'Embedded script',
          type: 'textarea',
          value: code,
          rows: 6,
          placeholder: 'JavaScript embedded in the SVG',
        },
      ],
      note: buildElement(
        'p.panel-note',
        'Scripts are written into exported SVG files and run when the SVG is opened in a browser.',
      ),
    });
    if (!answer) return;
    // Trims the lines and drops blank ones, as flatMap flattens an empty array to nothing: ' a.js
    // ', '' and 'b.js' become ['a.js', 'b.js']. A field that ends up empty is stored as undefined
    // below.
    const lines = answer.links.split('\n').flatMap(line => line.trim() || []);
    // Writes only changed fields, since collaborators may have edited the others.
    doc.transact('Document Scripts', () =>
      doc.updateRoot({
        ...(answer.links !== links.join('\n') && { svgScripts: lines.length ? lines : undefined }),
        ...(answer.code !== code && { svgScript: answer.code.trim() || undefined }),
      }),
    );
  }
}

/** Returns the objects with events from bottom to top, followed by those in symbols. */
function objectsWithEvents({ doc }: Editor): Node[] {
  const found: Node[] = [];
  walkArtwork(doc, node => {
    if (node.svgEvents) found.push(node);
  });
  return found;
}

/** Selects the objects that are neither locked, hidden nor in symbols. */
function selectObjects(editor: Editor, nodes: readonly Node[]): void {
  const { doc } = editor;
  // A layer is left out even if it has events itself. The layerOf test drops nodes that belong to
  // no layer, which is how the contents of symbols are told apart.
  const isFree = ({ id, type }: Node) =>
    type !== 'layer' && !!doc.layerOf(id) && !doc.isLocked(id) && !doc.isHidden(id);
  editor.select(nodes.filter(isFree).map(({ id }) => id));
}
