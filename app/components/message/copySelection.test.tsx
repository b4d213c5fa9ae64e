/*
 * Renders Markdown in a document, marks parts of it with a range and compares the plain text that
 * `textOf` makes of them.
 */
import { cleanup, render } from '@testing-library/react';
import { afterEach, expect, test } from 'vitest';
import { Markdown } from '../Markdown/Markdown.tsx';
import { textOf } from './copySelection.web.ts';

// Otherwise the formula of one test would still be in the document during the next.
afterEach(cleanup);

const REPLY = `First **this**:

1. Heat $\\ce{H2O}$
2. Wait

| Day | Place |
|---|---|
| 1 | *Lido* |
| 2 | |

\`\`\`py
if a != b:
    run()
\`\`\``;

test('a marked reply is copied as it reads, with tabs between cells and each formula once', () => {
  const { container } = render(<Markdown text={REPLY} />);
  const range = document.createRange();
  range.selectNodeContents(container);
  const code = 'if a != b:\n    run()';
  // The empty last cell still gets its tab, so the row ends in one.
  expect(textOf(range)).toBe(`First this:\n1. Heat \\ce{H2O}\n2. Wait\nDay\tPlace\n1\tLido\n2\t\n${code}`);
});

test('a formula that is partly marked is copied whole', () => {
  const { container } = render(<Markdown text="So $x^2$ it is" />);
  const range = document.createRange();
  const drawn = container.querySelector('.katex-html') as Element;
  // The range starts inside the drawing, so it doesn't contain the TeX until `textOf` widens it to
  // the whole formula.
  range.setStart(drawn.querySelector('.mord') as Element, 0);
  range.setEndAfter(drawn);
  expect(textOf(range)).toBe('x^2');
});
