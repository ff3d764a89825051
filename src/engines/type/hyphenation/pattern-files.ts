/** A file with TeX hyphenation patterns, and its license. */
export interface PatternFile {
  /**
   * The name of the file within the `hyphenation/` folder, as `patternSource.read` expects it.
   */
  file: string;
  label: string;
  license: (typeof PATTERN_LICENSES)[number];
  /** A phrase of the license in the file's header. */
  notice: string;
  /**
   * The digest belongs to the exact bytes of the file, so it has to change whenever the file does.
   */
  sha256: string;
  /** Returns the unchanged text of the file. */
  load(): Promise<string>;
}

/**
 * With `as const` the entries become the only values that `license` accepts, so a file under
 * another license needs its entry here first.
 */
const PATTERN_LICENSES = ['MIT', 'BSD-3-Clause', 'FSFAP', 'LPPL-1.3c'] as const;

/** Loads pattern files. Tests and hosts without a web server replace it. */
export const patternSource = {
  async read(file: string): Promise<string> {
    // The base URL is joined without a slash, so it must end with one.
    const response = await fetch(`${import.meta.env.BASE_URL}hyphenation/${file}`);
    // `fetch` resolves even for a missing file, whose error page would otherwise be parsed as
    // patterns.
    if (!response.ok) throw new Error(`Hyphenation file ${file} failed to load`);
    return response.text();
  },
};

const MIT = 'Permission is hereby granted, free of charge';
const FSFAP = 'Copying and distribution of this file, with or without modification';

/**
 * `load` looks up `patternSource.read` when it is called, so a replacement also reaches the
 * entries built below. Nothing is kept between calls: each one reads the file again.
 */
const patternFile = (
  file: string,
  label: string,
  license: PatternFile['license'],
  notice: string,
  sha256: string,
): PatternFile => ({ file, label, license, notice, sha256, load: () => patternSource.read(file) });

/**
 * Keys are lower-case base languages, which `findPatternKey` looks up directly, except for the two
 * English ones and `no`, which it names itself. A new language therefore needs only an entry under
 * its base.
 */
export const PATTERN_FILES = {
  'en-us': patternFile(
    'hyph-en-us.tex',
    'English (US)',
    'FSFAP',
    FSFAP,
    'f4ffcd96c5cbc886bdad23f95dcae8edc3cd3620eae62f7946eceda97c4e68f8',
  ),
  'en-gb': patternFile(
    'hyph-en-gb.tex',
    'English (UK)',
    'MIT',
    MIT,
    'e95bb4ab350f620c41c231c4785d7bdb4f91949d3e631b30e08b3ead3c340a52',
  ),
  de: patternFile(
    'hyph-de-1996.tex',
    'German (1996 spelling)',
    'MIT',
    MIT,
    '374ad1ce3263f8a2791ec070ef9b516c532dae64456f3fb656e617e8ae53a9d3',
  ),
  fr: patternFile(
    'hyph-fr.tex',
    'French',
    'MIT',
    MIT,
    '526cad6fe8f52fcd3caa3fcaf667cb1740cfc14bca198680e00dc343a84594de',
  ),
  es: patternFile(
    'hyph-es.tex',
    'Spanish',
    'MIT',
    MIT,
    '6a2e5f39a991a23d1cd8a23dbd0f6fe96a9f07561a6695f4f3320f47030e236c',
  ),
  it: patternFile(
    'hyph-it.tex',
    'Italian',
    'MIT',
    MIT,
    '6ce56ed6ed2ca7c0688838e366e6595e0429f984f4fc6e96ec045cebb1e76a47',
  ),
  pt: patternFile(
    'hyph-pt.tex',
    'Portuguese',
    'BSD-3-Clause',
    'Redistribution and use in source and binary forms',
    'c110a39e501db372d1d755e1c64464321a2efa7d8e9617f66001000389b941f2',
  ),
  nl: patternFile(
    'hyph-nl.tex',
    'Dutch',
    'MIT',
    'name: MIT',
    'd21499bfbee53e4d50e867ef92a41fd28b65725d7c91c980e4f8f02889bf6b2a',
  ),
  sv: patternFile(
    'hyph-sv.tex',
    'Swedish',
    'LPPL-1.3c',
    'name: LPPL',
    '102253382bd91cdb7535de5c20744254c9ac9aaa4ca12ed420eb835e5004c0b3',
  ),
  da: patternFile(
    'hyph-da.tex',
    'Danish',
    'MIT',
    MIT,
    '23e0a50f0c20d632be06f973e700323463961eac737bb14f6c3787675a4f5575',
  ),
  pl: patternFile(
    'hyph-pl.tex',
    'Polish',
    'MIT',
    MIT,
    '83ddbbd21bc06a44bc4f4a4c49c38782e809cff5f026b764c044daa29e818843',
  ),
  no: patternFile(
    'hyph-no.tex',
    'Norwegian',
    'FSFAP',
    FSFAP,
    '05a2ac5fbf88bdc78c580e5cb8a158e6aa760d13756604f9523aa99feec3ec65',
  ),
};

/**
 * Derived from the table, which has no type annotation because a general record type would widen
 * its keys to string.
 */
export type PatternKey = keyof typeof PATTERN_FILES;
