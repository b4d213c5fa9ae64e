import {
  isArrayLiteralExpression,
  isBlock,
  isCallExpression,
  isComputedPropertyName,
  isFunctionLike,
  isIdentifier,
  isObjectLiteralExpression,
  isPropertyAccessExpression,
  isPropertyAssignment,
  isReturnStatement,
  isStringLiteral,
  type Node,
  type PropertyAssignment,
  SyntaxKind,
} from 'typescript/ast';

export const isOurs = (node: Node) => /\/(app|design|phone\/(page|ports))\//.test(node.getSourceFile().fileName);

export const isImport = (kind: SyntaxKind) =>
  kind === SyntaxKind.ImportSpecifier || kind === SyntaxKind.ImportClause || kind === SyntaxKind.ExportSpecifier;

/** `name` in `a.b.name` and `name`. */
export function lastName(node: Node): string {
  if (isPropertyAccessExpression(node)) return node.name.text;
  return isIdentifier(node) ? node.text : '';
}

export function nameOf(node: Node): string | undefined {
  const { name } = node as { name?: Node };
  return name && (isIdentifier(name) || isStringLiteral(name)) ? name.text : undefined;
}

export const isCallOf = (node: Node, name: string) => isCallExpression(node) && lastName(node.expression) === name;

/** The property's values in all records of the same list, because the compiler gives them one type. */
export function sameInList(node: PropertyAssignment): Node[] {
  return elementsAround(node.parent).flatMap((element) =>
    isObjectLiteralExpression(element)
      ? element.properties.flatMap((other) =>
          isPropertyAssignment(other) && nameOf(other) === nameOf(node) ? [other.initializer] : [],
        )
      : [],
  );
}

/** All elements of the list or table that contains the record, otherwise only the record. */
function elementsAround(record: Node): readonly Node[] {
  const holder = record.parent as Node;
  if (isArrayLiteralExpression(holder)) return holder.elements;
  const table = holder.parent;
  if (!isPropertyAssignment(holder) || !isComputedPropertyName(holder.name) || !isObjectLiteralExpression(table)) {
    return [record];
  }
  return table.properties.flatMap((property) => (isPropertyAssignment(property) ? [property.initializer] : []));
}

/** What a function gives back. */
export function returned(node: Node): Node[] {
  const { body } = node as { body?: Node };
  if (!body) return [];
  if (!isBlock(body)) return [body];
  const results: Node[] = [];
  const look = (part: Node): void => {
    if (isFunctionLike(part)) return;
    if (isReturnStatement(part) && part.expression) results.push(part.expression);
    part.forEachChild(look);
  };
  body.forEachChild(look);
  return results;
}

/** How a text between tags is shown: its lines joined, without the blanks that only set them in. */
export function shownText(text: string): string {
  const lines = text.split('\n');
  const kept = lines.map((line, i) => {
    const start = i === 0 ? line : line.trimStart();
    return i === lines.length - 1 ? start : start.trimEnd();
  });
  return kept.filter(Boolean).join(' ');
}
