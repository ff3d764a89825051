import type { PostScriptInterpreter } from './interpreter';
import { PsName, type PsObject, PsOperator, PsToken, type Rest } from './objects';
import type { PsScanner } from './scanner';

/** An entry of the execution stack. The innermost one does the next step, and leaves when it has finished. */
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
      // `bind` has put the operator here. Such steps aren't counted as operations, but they take time.
      ps.charge(1);
      return object.fn(ps);
    }
    if (object instanceof PsToken) return ps.execToken(object);
    ps.push(object);
    return undefined;
  }
}

/** Runs the object that `next` returns, until there is none. */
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

/** Catches errors of the frames above it. */
export class StoppedFrame implements Frame {
  /** The number of saved graphics states at that time. */
  readonly saved: number;

  constructor(saved: number) {
    this.saved = saved;
  }

  step(ps: PostScriptInterpreter): void {
    ps.leave();
    ps.push(false);
  }
}

/** Executes the text of a file or string. */
export class TextFrame implements Frame {
  readonly scanner: PsScanner;
  /** Whether programs can read data from it as the current file. */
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
    // White space takes time, too, and the same text may run repeatedly.
    ps.charge(this.scanner.pos - pos);
    if (object !== undefined) return ps.execToken(object);
    ps.leave();
    this.ended?.();
    return undefined;
  }
}
