import '@fontsource-variable/jetbrains-mono';
import { type CSSProperties, memo, useDeferredValue, useMemo } from 'react';
import { codeColours, colour, type } from '../../../design/theme.ts';
import { highlight, type Run } from './highlight.ts';

const SHADES: Record<string, string> = {
  keyword: codeColours.keyword,
  'selector-tag': codeColours.keyword,
  built_in: codeColours.name,
  title: codeColours.name,
  name: codeColours.name,
  attr: codeColours.name,
  attribute: codeColours.name,
  type: codeColours.name,
  string: codeColours.text,
  regexp: codeColours.text,
  number: codeColours.value,
  literal: codeColours.value,
  variable: codeColours.value,
  symbol: codeColours.value,
  comment: codeColours.comment,
  meta: codeColours.comment,
};

const style = {
  ...(type.code as CSSProperties),
  lineHeight: `${type.code.lineHeight}px`,
  margin: 0,
  whiteSpace: 'pre',
} as const;

/** Uses plain elements, because long code has thousands of runs. New text gets its colours a moment later. */
export function CodeLines({ code, language, overrides }: { code: string; language: string; overrides?: object }) {
  const settled = useDeferredValue(code);
  const lines = useMemo(() => highlight(settled, language), [settled, language]);
  const newest = code.startsWith(settled) ? code.slice(settled.length) : '';
  return (
    <pre style={{ ...style, ...overrides }}>
      {lines.map((runs, i) => (
        <Line key={i} runs={runs} last={i === lines.length - 1} />
      ))}
      {newest}
    </pre>
  );
}

const sameRuns = (a: Run[], b: Run[]) =>
  a.length === b.length && a.every(([text, kind], i) => text === b[i]?.[0] && kind === b[i]?.[1]);

const Line = memo(
  function Line({ runs, last }: { runs: Run[]; last: boolean }) {
    return (
      <>
        {runs.map(([text, kind], i) =>
          kind ? (
            <span key={i} style={{ color: SHADES[kind] ?? colour.background }}>
              {text}
            </span>
          ) : (
            text
          ),
        )}
        {last ? null : '\n'}
      </>
    );
  },
  (a, b) => a.last === b.last && sameRuns(a.runs, b.runs),
);
