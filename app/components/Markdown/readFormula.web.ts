import katex from 'katex';

/** Text between the two parts of an element. */
const BETWEEN: Record<string, string> = { mfrac: '/', msup: '^', msub: '_', munder: '_', mover: '^' };

/** Converts a formula into one line of text, such as "(a + b)/c" or "x^2". */
export function readFormula(tex: string): string {
  const html = katex.renderToString(tex, { output: 'mathml', throwOnError: false, strict: 'ignore', maxSize: 20 });
  const page = new DOMParser().parseFromString(html, 'text/html');
  page.querySelector('annotation')?.remove();
  return read(page.body);
}

function read(node: Node): string {
  if (node.nodeType === Node.TEXT_NODE) return node.textContent ?? '';
  const name = node.nodeName.toLowerCase();
  const parts = [...node.childNodes].map(read);
  const between = BETWEEN[name];
  if (between) return parts.map(inBrackets).join(between);
  if (name === 'msubsup' || name === 'munderover') {
    const [base = '', below = '', above = ''] = parts;
    return `${base}_${inBrackets(below)}^${inBrackets(above)}`;
  }
  if (name === 'msqrt') return `√${inBrackets(parts.join(''))}`;
  if (name === 'mtr') return `${parts.join(', ')}; `;
  return parts.join('');
}

const inBrackets = (part: string) => ([...part].length > 1 && !/^[\d.]+$/.test(part) ? `(${part})` : part);
