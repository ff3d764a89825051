/** URLs of the bundled fonts. The build copies the files beside the page. */
const FILES = import.meta.glob<string>(
  [
    '/node_modules/@fontsource/{inter,roboto,open-sans,lato,montserrat,poppins,oswald,bebas-neue}/files/*-latin-{400,700}-{normal,italic}.woff',
    '/node_modules/@fontsource/{source-serif-4,merriweather,playfair-display,lora,roboto-mono}/files/*-latin-{400,700}-{normal,italic}.woff',
    '/node_modules/@fontsource/{source-code-pro,pacifico,lobster,dancing-script,permanent-marker,noto-sans}/files/*-latin-{400,700}-{normal,italic}.woff',
  ],
  { query: '?url', import: 'default', eager: true },
);

const LICENSES = import.meta.glob<string>(
  [
    '/node_modules/@fontsource/{inter,roboto,open-sans,lato,montserrat,poppins,oswald,bebas-neue}/LICENSE',
    '/node_modules/@fontsource/{source-serif-4,merriweather,playfair-display,lora,roboto-mono}/LICENSE',
    '/node_modules/@fontsource/{source-code-pro,pacifico,lobster,dancing-script,permanent-marker,noto-sans,dejavu-sans}/LICENSE',
  ],
  { query: '?raw', import: 'default' },
);

/** Returns the license text of a bundled family. */
export function readFontLicense(family: string): Promise<string> {
  return LICENSES[`/node_modules/@fontsource/${family.toLowerCase().replaceAll(' ', '-')}/LICENSE`]();
}

/** Returns the URL of a face's file, such as `inter-latin-700-italic`. */
export function fontFileUrl(family: string, weight: number, style: string): string {
  const name = family.toLowerCase().replaceAll(' ', '-');
  const url = FILES[`/node_modules/@fontsource/${name}/files/${name}-latin-${weight}-${style}.woff`];
  if (!url) throw new Error(`No file for ${family} ${weight} ${style}`);
  return url;
}
