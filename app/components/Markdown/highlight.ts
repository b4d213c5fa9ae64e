import type { RootContent } from 'hast';
import bash from 'highlight.js/lib/languages/bash';
import cpp from 'highlight.js/lib/languages/cpp';
import css from 'highlight.js/lib/languages/css';
import go from 'highlight.js/lib/languages/go';
import java from 'highlight.js/lib/languages/java';
import javascript from 'highlight.js/lib/languages/javascript';
import json from 'highlight.js/lib/languages/json';
import python from 'highlight.js/lib/languages/python';
import rust from 'highlight.js/lib/languages/rust';
import sql from 'highlight.js/lib/languages/sql';
import typescript from 'highlight.js/lib/languages/typescript';
import xml from 'highlight.js/lib/languages/xml';
import yaml from 'highlight.js/lib/languages/yaml';
import { createLowlight } from 'lowlight';

const lowlight = createLowlight({
  bash,
  cpp,
  css,
  go,
  java,
  javascript,
  json,
  python,
  rust,
  sql,
  typescript,
  xml,
  yaml,
});

/** A piece of code with one colour. Without `kind` it has the default colour. */
export type Run = readonly [text: string, kind?: string];

/** Longer code is not coloured, because that would be slow. */
const MAX_LENGTH = 60_000;

/** Splits code into lines, and each line into runs of one colour. */
export function highlight(code: string, language: string): Run[][] {
  if (code.length > MAX_LENGTH) return [[[code]]];
  if (!lowlight.registered(language)) return code.split('\n').map((line) => [[line]]);
  const lines: Run[][] = [[]];
  const walk = (nodes: RootContent[], kind?: string) => {
    for (const node of nodes) {
      if (node.type === 'element') walk(node.children, kindOf(node.properties.className) ?? kind);
      else if (node.type === 'text') {
        const [first = '', ...rest] = node.value.split('\n');
        if (first) lines.at(-1)?.push([first, kind]);
        for (const line of rest) lines.push(line ? [[line, kind]] : []);
      }
    }
  };
  walk(lowlight.highlight(language, code).children as RootContent[]);
  return lines;
}

const kindOf = (classes: unknown) => (Array.isArray(classes) ? String(classes[0]).replace('hljs-', '') : undefined);
