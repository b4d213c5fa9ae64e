import {
  isCallExpression,
  isJsxAttribute,
  isJsxElement,
  isJsxExpression,
  isJsxSelfClosingElement,
  isNewExpression,
  isPropertyAssignment,
  isStringLiteral,
  isTemplateExpression,
  isTemplateSpan,
  type Node,
} from 'typescript/ast';
import type { AppTextField } from '../../app/i18n/translation.ts';
import { VEYRA_APPS } from '../../app/models/apps/VEYRA_APPS.ts';
import { CodeIndex } from './CodeIndex.ts';
import { lastName, nameOf } from './codeParts.ts';
import { isTranslation, TextFlow } from './TextFlow.ts';

export interface FoundText {
  text: string;
  /** Where it is shown, and as what: "app/screens/apps/AppsScreen.tsx:46 IconButton label". */
  uses: string[];
}

export interface FoundTexts {
  texts: FoundText[];
  /** Values that are translated but only known at runtime. */
  unknown: string[];
}

/** Errors of these services are shown in chats, which translate them. */
const TELLS_CHATS = /app\/services\/(agents\/Agents|chat|engines|imagegen|voice)/;
const MOST_USES = 3;
const LONGEST_CONTEXT = 160;

/** All texts that pass through translation, screen by screen. */
export function findTexts(project: string): FoundTexts {
  const code = new CodeIndex(project);
  try {
    const found = new Map<string, FoundText & { order: string }>();
    const keep = (text: string, from: Node, sink: Node) => {
      if (!/\p{L}/u.test(text)) return;
      const place = code.placeOf(sink);
      const use = `${place} ${describe(sink)}`;
      const known = found.get(text);
      if (known) {
        if (known.uses.length < MOST_USES && !known.uses.includes(use)) known.uses.push(use);
      } else found.set(text, { text, uses: [use], order: orderOf(place, code.placeOf(from)) });
    };
    const flow = new TextFlow(code, keep);
    for (const node of code.nodes) {
      if (isCallExpression(node) && isTranslation(lastName(node.expression)) && node.arguments[0]) {
        const result = code.checker.typeToString(code.checker.getTypeAtLocation(node));
        if (result === 'string') flow.trace(node.arguments[0], node);
      } else if (isJsxElement(node) && lastName(node.openingElement.tagName) === 'LocalisedText')
        for (const child of node.children) flow.trace(child, node);
      else if (isCallExpression(node) && lastName(node.expression) === 'tA') {
        const field = node.arguments[1];
        if (field && isStringLiteral(field))
          for (const app of VEYRA_APPS) keep(app[field.text as AppTextField], node, node);
      } else if (
        isNewExpression(node) &&
        /Error$/.test(lastName(node.expression)) &&
        TELLS_CHATS.test(code.placeOf(node))
      )
        for (const said of node.arguments ?? []) {
          const type = code.typeAt(said);
          if (type.isStringLiteralType()) keep(type.value, said, node);
        }
    }
    const unknown = [...flow.unknown].map(([node, sink]) => `${code.placeOf(sink)} shows ${code.placeOf(node)}`);
    const texts = [...found.values()].sort((a, b) => (a.order < b.order ? -1 : 1));
    return { texts: texts.map(({ text, uses }) => ({ text, uses })), unknown: unknown.sort() };
  } finally {
    code.close();
  }
}

/** By the screen, then as they stand there or in the catalogue that they come from. */
const orderOf = (...places: string[]) =>
  places.map((place) => place.replace(/\d+$/, (line) => line.padStart(5, '0'))).join(' ');

function describe(sink: Node): string {
  if (isNewExpression(sink)) return 'what a failure says';
  if (isJsxElement(sink)) return `text${contextOf(sink)}`;
  let node = sink.parent as Node;
  const context = contextOf(sink);
  while (isTemplateSpan(node) || isTemplateExpression(node) || isJsxExpression(node)) node = node.parent as Node;
  if (isJsxAttribute(node)) return `${tagOf(node.parent.parent as Node)} ${nameOf(node) ?? ''}${context}`;
  if (isJsxElement(node)) return `${tagOf(node.openingElement)}${context}`;
  if (isPropertyAssignment(node)) return `${nameOf(node) ?? ''}${context}`;
  if (isCallExpression(node)) {
    const place = node.arguments.indexOf(sink as never);
    return `${lastName(node.expression)}${place < 0 ? '' : ` ${place + 1}`}${context}`;
  }
  return `text${context}`;
}

const tagOf = (node: Node) => lastName((node as { tagName?: Node }).tagName ?? node);

/** The line that a text is a piece of. */
function contextOf(sink: Node): string {
  let node = sink.parent as Node;
  if (isTemplateSpan(node)) node = node.parent as Node;
  else {
    if (isJsxExpression(node)) node = node.parent as Node;
    const isPiece = isJsxElement(node) && node.children.filter((child) => child.getText().trim()).length > 1;
    if (!isPiece || isJsxSelfClosingElement(node)) return '';
  }
  const line = node.getText().replace(/\s+/g, ' ');
  return line.length > LONGEST_CONTEXT ? '' : ` in ${line}`;
}
