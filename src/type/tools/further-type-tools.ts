import { type TypeMode, TypeTool } from './type-tool';

/** Type inside a closed path. */
export class AreaTypeTool extends TypeTool {
  static override readonly id: string = 'area-type';
  static override readonly label: string = 'Area Type Tool';
  static override readonly shortcut: string = '';
  static override readonly icon: string = 'tool-area-type';
  static override readonly hint: string =
    'Click a closed path to flow type inside it | Drag to create a type area';
  static override readonly mode: TypeMode = 'area';
}

export class TypeOnPathTool extends TypeTool {
  static override readonly id: string = 'type-on-path';
  static override readonly label: string = 'Type on a Path Tool';
  static override readonly shortcut: string = '';
  static override readonly icon: string = 'tool-type-on-path';
  static override readonly hint: string =
    'Click a path to place type along it | Drag the start bracket to move the type';
  static override readonly mode: TypeMode = 'path';
}

export class VerticalTypeTool extends TypeTool {
  static override readonly id: string = 'vertical-type';
  static override readonly label: string = 'Vertical Type Tool';
  static override readonly shortcut: string = '';
  static override readonly icon: string = 'tool-vertical-type';
  static override readonly hint: string =
    'Click to create vertical point type | Drag to create vertical area type';
  static override readonly vertical: boolean = true;
}

export class VerticalAreaTypeTool extends TypeTool {
  static override readonly id: string = 'vertical-area-type';
  static override readonly label: string = 'Vertical Area Type Tool';
  static override readonly shortcut: string = '';
  static override readonly icon: string = 'tool-vertical-area-type';
  static override readonly hint: string =
    'Click a closed path to flow vertical type inside it | Drag to create a vertical type area';
  static override readonly vertical: boolean = true;
  static override readonly mode: TypeMode = 'area';
}

/** Upright letters stacked along a path. */
export class VerticalTypeOnPathTool extends TypeTool {
  static override readonly id: string = 'vertical-type-on-path';
  static override readonly label: string = 'Vertical Type on a Path Tool';
  static override readonly shortcut: string = '';
  static override readonly icon: string = 'tool-vertical-type-on-path';
  static override readonly hint: string =
    'Click a path to stack upright type along it | Drag the start bracket to move the type';
  static override readonly vertical: boolean = true;
  static override readonly mode: TypeMode = 'path';
}
