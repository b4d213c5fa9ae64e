import type { AnyNode } from 'domhandler';

/** The texts of an element and all within, in their order, each without the blanks around it. */
export function getAllTextInHTMLWithDelimiter(element: AnyNode, delimiter: string): string {
  const nodes = 'children' in element ? element.children : [];
  return nodes
    .map((node) => (node.type === 'text' ? node.data.trim() : getAllTextInHTMLWithDelimiter(node, delimiter)))
    .join(delimiter);
}
