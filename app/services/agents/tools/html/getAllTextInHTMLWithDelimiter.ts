import type { AnyNode } from 'domhandler';

/** All texts of an element and its descendants, trimmed. */
export function getAllTextInHTMLWithDelimiter(element: AnyNode, delimiter: string): string {
  const nodes = 'children' in element ? element.children : [];
  return nodes
    .map((node) => (node.type === 'text' ? node.data.trim() : getAllTextInHTMLWithDelimiter(node, delimiter)))
    .join(delimiter);
}
