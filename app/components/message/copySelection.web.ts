import type { ClipboardEvent } from 'react';

/** Icons, buttons, labels, and the drawing of a formula, which also holds its TeX. */
const UNSEEN = 'svg, button, [role="button"], [role="img"], [data-uncopied], [aria-hidden="true"]';
const FORMULA = '.katex';
const INLINE = 'span, a';

/**
 * What is marked in a chat arrives in other programs as plain text. The browser would copy white letters on dark boxes,
 * each table as one column, and each formula twice.
 */
export function copySelection(event: ClipboardEvent): void {
  const selection = getSelection();
  // A field for editing a message copies by itself.
  if (!selection?.rangeCount || selection.isCollapsed || (event.target as Element).matches('textarea, input')) return;
  event.clipboardData.setData('text/plain', textOf(selection.getRangeAt(0)));
  event.preventDefault();
}

/** Formulas that are partly marked are copied whole. */
export function textOf(marked: Range): string {
  const range = marked.cloneRange();
  const [first, last] = [range.startContainer, range.endContainer].map(formulaAround);
  if (first) range.setStartBefore(first);
  if (last) range.setEndAfter(last);
  return read(range.cloneContents());
}

const formulaAround = (node: Node) => (node instanceof Element ? node : node.parentElement)?.closest(FORMULA);

function read(node: Node): string {
  if (node.nodeType === Node.TEXT_NODE) return node.textContent ?? '';
  if (node instanceof Element) {
    if (node.matches(FORMULA)) return node.querySelector('annotation')?.textContent ?? '';
    if (node.matches(UNSEEN)) return '';
    const parts = () => [...node.childNodes].map(read);
    if (node.matches('[role="row"]')) return parts().join('\t');
    if (node.matches('[role="listitem"]')) return parts().filter(Boolean).join(' ');
  }
  return readChildren(node);
}

function readChildren(node: Node): string {
  let text = '';
  let afterBlock = false;
  for (const child of node.childNodes) {
    const part = read(child);
    if (!part) continue;
    const isBlock = child instanceof Element && !child.matches(INLINE);
    if (text && (isBlock || afterBlock)) text += '\n';
    text += part;
    afterBlock = isBlock;
  }
  return text;
}
