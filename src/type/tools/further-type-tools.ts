import { type TypeMode, TypeTool } from './type-tool';

/** Creates type inside a closed path. */
export class AreaTypeTool extends TypeTool {
  static override readonly mode: TypeMode = 'area';
}

export class TypeOnPathTool extends TypeTool {
  static override readonly mode: TypeMode = 'path';
}

export class VerticalTypeTool extends TypeTool {
  static override readonly vertical: boolean = true;
}

export class VerticalAreaTypeTool extends TypeTool {
  static override readonly vertical: boolean = true;
  static override readonly mode: TypeMode = 'area';
}

/** Creates upright letters stacked along a path. */
export class VerticalTypeOnPathTool extends TypeTool {
  static override readonly vertical: boolean = true;
  static override readonly mode: TypeMode = 'path';
}
