import type { Gallery } from './gallery';

const modules = import.meta.glob<{ documents?: Gallery }>('./*.ts', { eager: true });

/** All documents of this folder by their names. */
export const gallery = Object.values(modules).flatMap(({ documents = {} }) => Object.entries(documents));
