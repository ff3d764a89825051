/** Settings of the service that generates text and pictures. */
export interface ServiceSettings {
  /** The base URL, such as `https://api.example.org/v1`. */
  address: string;
  key?: string;
  /** The model for text. */
  model: string;
  /** The model for pictures. */
  imageModel?: string;
  /** The picture sizes that the service supports, such as `1024x1024`. */
  sizes?: readonly string[];
  /** The timeout for an answer. */
  seconds?: number;
}

/**
 * Reads the settings `TESSARY_AI_…`. Returns undefined without an address, and throws when a setting is
 * invalid.
 */
export function serviceFromEnvironment(
  environment: Record<string, string | undefined>,
): ServiceSettings | undefined {
  const value = (name: string) => environment[`TESSARY_AI_${name}`]?.trim() || undefined;
  const address = value('ADDRESS');
  if (!address) return undefined;
  if (!URL.canParse(address) || !/^https?:$/.test(new URL(address).protocol))
    throw new Error(`TESSARY_AI_ADDRESS has to look like https://api.example.org/v1, not like ${address}.`);
  const model = value('MODEL');
  if (!model) throw new Error('TESSARY_AI_MODEL has to name the model that answers with texts.');
  const sizes = value('IMAGE_SIZES')?.split(/[\s,]+/);
  const odd = sizes?.find(size => !/^[1-9]\d{1,3}x[1-9]\d{1,3}$/.test(size));
  if (odd) throw new Error(`TESSARY_AI_IMAGE_SIZES has to hold sizes such as 1024x1024, not ${odd}.`);
  const seconds = Number(value('SECONDS') ?? 300);
  if (!(seconds > 0)) throw new Error('TESSARY_AI_SECONDS has to be a number of seconds.');
  return { address, model, key: value('KEY'), imageModel: value('IMAGE_MODEL'), sizes, seconds };
}
