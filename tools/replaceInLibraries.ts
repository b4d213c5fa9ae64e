import type { Plugin } from 'vite';

/**
 * Replaces modules that libraries import: packages by name, or the library's internal files by the end of their path
 * ("/views/Head.js"). "$&" in a replacement stands for the original import. The build fails when a replacement is no longer
 * used, because a new version of the library may have renamed the file.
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
