/** Where office paper isn't that of the rest of the world. */
const LETTER_COUNTRIES = new Set('BZ CA CL CO CR GT MX NI PA PH PR SV US VE'.split(' '));

/** Whether people with this language of the browser print on Letter, and not on A4. */
export function usesLetter(language = navigator.language): boolean {
  try {
    return LETTER_COUNTRIES.has(new Intl.Locale(language).maximize().region ?? 'US');
  } catch {
    return true;
  }
}
