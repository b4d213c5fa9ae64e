import type { Plugin } from 'vite';

/**
 * Puts other files in place of what libraries import: a package by its name, or one of their own inner files by the end
 * of its path ("/views/Head.js"). "$&" in a replacement is the import as it stood. A new version of a library may name
 * its files differently: then the build fails, rather than quietly do without the replacement.
 */
export function replaceInLibraries(replacements: Record<string, string>): Plugin {
  const names = Object.keys(replacements);
  const unused = new Set(names);
  const nameOf = (source: string) =>
    names.find((name) => source === name || (name.startsWith('/') && source.startsWith('.') && source.endsWith(name)));
  return {
    name: 'replace-in-libraries',
    enforce: 'pre',
    resolveId: {
      filter: { id: new RegExp(`(?:${names.map(literally).join('|')})$`) },
      handler(source, importer) {
        const name = nameOf(source);
        if (!name || !importer?.includes('/node_modules/')) return null;
        unused.delete(name);
        const target = replacements[name] as string;
        return this.resolve(target.replace('$&', source), importer, { skipSelf: true });
      },
    },
    generateBundle() {
      if (unused.size) this.error(`No library imports ${[...unused].join(', ')} any more.`);
    },
  };
}

const literally = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
