import type { Editor } from '../core/editor/editor';
import type { CollabSession } from './session/collab-session';

/**
 * If people follow each other, those who began more than this many milliseconds ago stop. Otherwise both
 * would zoom out forever.
 */
const GRACE_MS = 2000;

/** Makes an editor's view follow that of another participant. */
export class ViewFollower {
  readonly followed: string;
  private readonly editor: Editor;
  private readonly session: CollabSession;
  private readonly began = Date.now();
  /** Whether the follower itself is moving the view right now. */
  isMoving = false;
  private key = '';
  private size = '';

  constructor(editor: Editor, session: CollabSession, followed: string) {
    this.editor = editor;
    this.session = session;
    this.followed = followed;
  }

  /** Shows what the followed participant sees. Returns the reason if following has ended. */
  apply(): 'left' | 'circle' | null {
    const others = this.session.presence?.others;
    const participant = others?.get(this.followed);
    if (!participant) return 'left';
    if (this.isCircle()) return Date.now() - this.began > GRACE_MS ? 'circle' : null;
    const { view } = participant.state;
    if (!view || !(view.w > 0 && view.h > 0)) return null;
    const key = [view.x, view.y, view.w, view.h].join();
    if (key === this.key) return null;
    this.key = key;
    this.isMoving = true;
    this.editor.view.fit(view, 0);
    this.editor.viewChanged();
    this.isMoving = false;
    this.size = this.canvasSize;
    return null;
  }

  /** Call after the view has changed. Returns whether the user moved it. After a resize, fits it again. */
  isLeft(): boolean {
    if (this.isMoving || !this.key) return false;
    if (this.size === this.canvasSize) return true;
    this.key = '';
    this.apply();
    return false;
  }

  private get canvasSize(): string {
    const { width, height } = this.editor.view;
    return `${width} ${height}`;
  }

  /** Whether the followed participant follows this page, directly or through others. */
  private isCircle(): boolean {
    const others = this.session.presence!.others;
    const met = new Set<string>();
    let next: string | undefined = this.followed;
    while (next && next !== this.session.sessionId && !met.has(next)) {
      met.add(next);
      next = others.get(next)?.state.following;
    }
    return next === this.session.sessionId;
  }
}
