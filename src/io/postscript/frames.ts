import type { PostScriptInterpreter } from './interpreter';
import { PsName, type PsObject, PsOperator, PsToken, type Rest } from './objects';
import type { PsScanner } from './scanner';

/** Something that is being executed. The innermost one does the next step, and goes when it has nothing left to do. */
export interface Frame {
  step(ps: PostScriptInterpreter): Rest;
}

export class ProcedureFrame implements Frame {
  private readonly items: readonly PsObject[];
  private at: number;
  private readonly end: number;

  constructor(items: readonly PsObject[], start: number, length: number) {
    this.items = items;
    this.at = start;
    this.end = start + length;
  }

  step(ps: PostScriptInterpreter): Rest {
    if (this.at >= this.end) {
      ps.leave();
      return undefined;
    }
    const object = this.items[this.at++];
    if (object instanceof PsName && object.exec) return ps.execName(object.name);
    if (object instanceof PsOperator) {
      // Placed here when the procedure was bound. Such steps aren't counted, but they take time.
      ps.charge(1);
      return object.fn(ps);
    }
    if (object instanceof PsToken) return ps.execToken(object);
    ps.push(object);
    return undefined;
  }
}

/** Runs what `next` answers, again and again until that is nothing. */
export class LoopFrame implements Frame {
  private readonly next: () => PsObject | undefined;

  constructor(next: () => PsObject | undefined) {
    this.next = next;
  }

  step(ps: PostScriptInterpreter): Rest {
    const body = this.next();
    if (body !== undefined) return ps.exec(body);
    ps.leave();
    return undefined;
  }
}

/** Where failures of what lies above are caught. */
export class StoppedFrame implements Frame {
  /** How many graphics states were saved by then. */
  readonly saved: number;

  constructor(saved: number) {
    this.saved = saved;
  }

  step(ps: PostScriptInterpreter): void {
    ps.leave();
    ps.push(false);
  }
}

/** Runs the text of a file or string. */
export class TextFrame implements Frame {
  readonly scanner: PsScanner;
  /** Whether programs read data from it as from their own file. */
  readonly isFile: boolean;
  private readonly ended?: () => void;

  constructor(scanner: PsScanner, { isFile = false, ended }: { isFile?: boolean; ended?: () => void } = {}) {
    this.scanner = scanner;
    this.isFile = isFile;
    this.ended = ended;
  }

  step(ps: PostScriptInterpreter): Rest {
    const { pos } = this.scanner;
    const object = this.scanner.next();
    // White space takes time, too, and the same text can be run again and again.
    ps.charge(this.scanner.pos - pos);
    if (object !== undefined) return ps.execToken(object);
    ps.leave();
    this.ended?.();
    return undefined;
  }
}
