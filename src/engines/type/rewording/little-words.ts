/** Words that stand in a list, between spaces. */
export const listed = (words: string): ReadonlySet<string> => new Set(words.trim().split(/\s+/));

/** Articles, prepositions and the like in the languages that most texts are in. */
const OPENING = listed(`
a an the in on at of for from with without before after until till within by near around behind between during opposite via very not is
  are as into over under about every each
der die das den dem des ein eine einen im am an auf aus bei beim mit ohne nach vor von vom für zu zum zur sehr nicht ab über unter jeden jede jedes
le la les un une des du de au aux à avec sans pour dans sur sous chez avant après très par chaque
il lo gli i uno con senza per da di del della dello dei delle al alla ai alle nel nella su molto dopo prima ogni
el los las sin para por en hasta desde muy antes después cada
os um uma com sem em no na do das dos até muito
het een met zonder voor naar op van bij
med utan uten uden för for från fra till til på av vid ved hos under
z ze w we na do od dla po przy bez s se v ve ile için
со с без для от до на в во по к из очень із з від`);

/** Titles, which belong to the name behind them. */
const TITLES = listed(`
dr prof mr mrs ms miss sir st rev herr herrn frau familie mme mlle madame monsieur señor señora sr sra don doña sig signora
  mevrouw meneer pan pani fru`);

const JOINING = listed('and or und oder et ou ed y и или і та og och ve');

/** A single capital is a name, as in Hall A. */
const keyOf = (text: string): string => (text.length > 1 ? text.toLowerCase() : text);

/** Whether a phrase begins with this word rather than to end with it: before lunch, in the north, Mrs Berg. */
export function opensPhrase(text: string): boolean {
  const word = keyOf(text.split(/\s/, 1)[0]);
  return OPENING.has(word) || TITLES.has(word);
}

/** Whether a word stands within a phrase, as in Ida and Luc. */
export const joinsPhrase = (text: string): boolean => JOINING.has(keyOf(text));
