/** XML namespaces of metadata in SVG files. */
export const RDF = 'http://www.w3.org/1999/02/22-rdf-syntax-ns#';
export const DUBLIN_CORE = 'http://purl.org/dc/elements/1.1/';
