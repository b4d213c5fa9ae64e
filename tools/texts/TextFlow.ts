import {
  type Expression,
  isArrayBindingPattern,
  isArrayLiteralExpression,
  isArrowFunction,
  isAsExpression,
  isAwaitExpression,
  isBinaryExpression,
  isBindingElement,
  isCallExpression,
  isConditionalExpression,
  isElementAccessExpression,
  isForOfStatement,
  isFunctionLike,
  isGetAccessorDeclaration,
  isIdentifier,
  isJsxAttribute,
  isJsxExpression,
  isJsxText,
  isNewExpression,
  isNonNullExpression,
  isNoSubstitutionTemplateLiteral,
  isNumericLiteral,
  isObjectBindingPattern,
  isObjectLiteralExpression,
  isParameterDeclaration,
  isParenthesizedExpression,
  isPropertyAccessExpression,
  isPropertyAssignment,
  isPropertyDeclaration,
  isSatisfiesExpression,
  isShorthandPropertyAssignment,
  isSpreadAssignment,
  isSpreadElement,
  isStringLiteral,
  isTemplateExpression,
  isVariableDeclaration,
  type Node,
  type ParameterDeclaration,
  SyntaxKind,
  type TemplateExpression,
} from 'typescript/ast';
import { type Symbol as CodeSymbol, TypeFlags } from 'typescript/sync';
import {
  capitalise,
  getFirstName,
  shortenString,
  snakeCaseToDisplay,
  truncate,
} from '../../app/services/utils/text.ts';
import type { Call, CodeIndex, Write } from './CodeIndex.ts';
import { isCallOf, isImport, isOurs, lastName, nameOf, returned, sameInList, shownText } from './codeParts.ts';

/**
 * The path to a part of a value, with one character for each list or record: "*" for any element, a digit for the element at
 * this index. An empty path is the value itself.
 */
type Part = string;
/** The names of a record instead of its values. */
const KEYS = 'k';

/** A call that is being followed. It gives the values of the function's parameters. */
interface Frame {
  owner: Node;
  call: Call;
  outer: Frame | undefined;
  key: string;
}

const SAME_ELEMENTS = /^(filter|slice|sort|toSorted|reverse|toReversed|concat|flat|values|splice|toSpliced)$/;
const ONE_ELEMENT = /^(find|findLast|at|pop|shift)$/;
const CALLBACKS = /^(map|filter|forEach|flatMap|some|every|find|findIndex|sort|toSorted)$/;
const SAME_VALUE =
  /^(useRef|useState|useMemo|useCallback|useDeferredValue|memo|freeze|resolve|all|from|String|messageOf)$/;

/** Functions of `utils/text` that change a text. They are applied to the texts that are found. */
const CHANGES = new Map(Object.entries({ capitalise, getFirstName, shortenString, snakeCaseToDisplay, truncate }));
const THEIR_FILE = '/services/utils/text.ts';

const TEXT_CHANGES: Record<string, (text: string) => string> = {
  toLowerCase: (text) => text.toLowerCase(),
  trim: (text) => text.trim(),
};

const MOST_FORMS = 200;
const DEEPEST_PART = 3;
const DEEPEST_CALL = 4;
const DEEPEST_TEMPLATE = 6;

/** Types that don't determine the text. */
const OPEN =
  TypeFlags.Number |
  TypeFlags.String |
  TypeFlags.TemplateLiteral |
  TypeFlags.Any |
  TypeFlags.Unknown |
  TypeFlags.TypeParameter;

/** Traces a value back through the code to all texts that it can have. */
export class TextFlow {
  /** Values that can't be traced, with the place where they are shown: they are only known at runtime. */
  readonly unknown = new Map<Node, Node>();
  private readonly seen = new Set<string>();
  private readonly ids = new Map<Node, number>();
  private readonly waiting: { node: Node; part: Part; frame: Frame | undefined }[] = [];
  private sink!: Node;
  private frame: Frame | undefined;

  constructor(
    private readonly code: CodeIndex,
    private readonly found: (text: string, from: Node, sink: Node) => void,
    private readonly nesting = 0,
  ) {}

  trace(value: Node, sink: Node, frame?: Frame): void {
    this.sink = sink;
    this.frame = frame;
    this.follow(value, '');
    for (let next = this.waiting.pop(); next; next = this.waiting.pop()) {
      this.frame = next.frame;
      if (next.part || !this.isSettled(next.node)) this.followExpression(next.node, next.part);
    }
  }

  private follow(node: Node, part: Part, frame = this.frame): void {
    if (part.length <= DEEPEST_PART && this.isNew(node, part, frame)) this.waiting.push({ node, part, frame });
  }

  private followAll(nodes: readonly (Node | undefined)[], part: Part): void {
    for (const node of nodes) if (node) this.follow(node, part);
  }

  private isNew(node: Node, part: string, frame: Frame | undefined): boolean {
    const key = `${this.idOf(node)} ${part} ${frame?.key}`;
    return this.seen.size !== this.seen.add(key).size;
  }

  private idOf(node: Node): number {
    const id = this.ids.get(node) ?? this.ids.size;
    this.ids.set(node, id);
    return id;
  }

  private giveUp(node: Node): void {
    this.unknown.set(node, this.sink);
  }

  /** Whether the text is a literal or determined by its type. */
  private isSettled(node: Node): boolean {
    if (isJsxText(node)) {
      this.found(shownText(node.text), node, this.sink);
      return true;
    }
    if (isStringLiteral(node) || isNoSubstitutionTemplateLiteral(node) || isNumericLiteral(node)) {
      this.found(node.text, node, this.sink);
      return true;
    }
    if (isFunctionLike(node) || isJsxExpression(node)) return false;
    const type = this.code.typeAt(node);
    const members = type.isUnionType() ? type.getTypes() : [type];
    if (members.some((member) => member.flags & OPEN || member.getCallSignatures().length)) return false;
    for (const member of members)
      if (member.isStringLiteralType() || member.isNumberLiteralType())
        this.found(String(member.value), node, this.sink);
    return true;
  }

  private followExpression(node: Node, part: Part): void {
    if (
      isParenthesizedExpression(node) ||
      isAsExpression(node) ||
      isSatisfiesExpression(node) ||
      isNonNullExpression(node) ||
      isAwaitExpression(node) ||
      isJsxExpression(node)
    )
      this.followAll([node.expression], part);
    else if (isConditionalExpression(node)) this.followAll([node.whenTrue, node.whenFalse], part);
    else if (isBinaryExpression(node)) this.followBinary(node.left, node.operatorToken.kind, node.right, part);
    else if (isArrowFunction(node)) this.followAll(returned(node), part);
    else if (isTemplateExpression(node)) this.followTemplate(node);
    else if (isArrayLiteralExpression(node) || isObjectLiteralExpression(node)) this.followElements(node, part);
    else if (isElementAccessExpression(node)) {
      const at = isNumericLiteral(node.argumentExpression) ? node.argumentExpression.text : '*';
      this.follow(node.expression, at + part);
    } else if (isCallExpression(node) || isNewExpression(node)) this.followCall(node, part);
    else if (isIdentifier(node) || isPropertyAccessExpression(node)) this.followName(node, part);
    else if (!part && node.kind !== SyntaxKind.NullKeyword) this.giveUp(node);
  }

  private followName(node: Node, part: Part): void {
    const name = isPropertyAccessExpression(node) ? node.name : node;
    const symbol = this.code.symbolAt(name);
    if (symbol) this.followSymbol(symbol, part, node);
    else if (lastName(node) !== 'undefined') this.giveUp(node);
  }

  private followBinary(left: Node, operator: SyntaxKind, right: Node, part: Part): void {
    if (operator === SyntaxKind.AmpersandAmpersandToken) this.follow(right, part);
    else if (operator === SyntaxKind.BarBarToken || operator === SyntaxKind.QuestionQuestionToken)
      this.followAll([left, right], part);
    else this.giveUp(left.parent);
  }

  private followElements(node: Node, part: Part): void {
    if (!part) return;
    const inner = part.slice(1);
    if (isArrayLiteralExpression(node)) {
      const hasSpread = node.elements.some(isSpreadElement);
      const wanted = part[0] === '*' || hasSpread ? node.elements : [node.elements[Number(part[0])]];
      for (const element of wanted)
        if (element && isSpreadElement(element)) this.follow(element.expression, part);
        else this.followAll([element], inner);
    } else if (isObjectLiteralExpression(node))
      for (const property of node.properties)
        if (part === KEYS) this.found(nameOf(property) ?? '', property, this.sink);
        else if (isPropertyAssignment(property)) this.follow(property.initializer, inner);
        else if (isSpreadAssignment(property)) this.follow(property.expression, part);
  }

  private followCall(call: Call, part: Part) {
    const { expression: callee } = call;
    const given: readonly Node[] = call.arguments ?? [];
    const name = lastName(callee);
    if (isTranslation(name)) return;
    if (isPropertyAccessExpression(callee)) {
      const receiver = callee.expression;
      if (lastName(receiver) === 'Object') return this.followRecord(name, given[0], part);
      if (!part && TEXT_CHANGES[name]) return this.followTexts(receiver, TEXT_CHANGES[name]);
      if (!part && name === 'replace') return this.followReplaced(receiver, given);
      if (part && name === 'split') return this.followSplit(receiver, given[0]);
      if (part && SAME_ELEMENTS.test(name)) return this.follow(receiver, part);
      if (ONE_ELEMENT.test(name) || name === 'get') return this.follow(receiver, `*${part}`);
      if (name === 'map' || name === 'flatMap')
        return this.followAll([given[0]], name === 'map' ? part.slice(1) : part);
    }
    if (name === 'useStore') return this.followAll([given[1]], part);
    if (SAME_VALUE.test(name)) return this.followAll([given[0]], part);
    if (isNewExpression(call) && name === 'Map') return this.followAll([given[0]], `*1${part.slice(1)}`);
    if (isNewExpression(call) && name === 'Set') return this.followAll([given[0]], part);
    const target = this.code.calledBy(call);
    const change = CHANGES.get(name);
    if (change && target?.getSourceFile().fileName.endsWith(THEIR_FILE)) return this.followChange(call, change);
    const results = target && isOurs(target) ? returned(target) : [];
    if (!target || !results.length) return this.giveUp(call);
    const frame = this.enter(target, call);
    for (const result of results) this.follow(result, part, frame);
  }

  private followRecord(method: string, record: Node | undefined, part: Part): void {
    if (!record) return;
    if (method === 'values') this.follow(record, part);
    else if (method === 'keys' || (method === 'entries' && part[1] === '0')) this.follow(record, KEYS);
    else if (method === 'entries') this.follow(record, part[0] + part.slice(2));
    else if (method === 'fromEntries') this.follow(record, `*1${part.slice(1)}`);
  }

  private enter(owner: Node, call: Call): Frame | undefined {
    const outer = this.frame;
    const key = `${outer?.key ?? ''}/${this.idOf(call)}`;
    return key.split('/').length > DEEPEST_CALL ? undefined : { owner, call, outer, key };
  }

  private followChange(call: Call, change: (text: string, length: number) => string): void {
    const [text, length] = call.arguments ?? [];
    if (!text) return;
    const size = length ? Number(this.valuesOf(length).values[0]) : 0;
    this.followTexts(text, (value) => change(value, size));
  }

  private followSplit(text: Node, sign: Node | undefined) {
    if (!sign || !isStringLiteral(sign)) return this.giveUp(text);
    this.followTexts(text, (value) => value.split(sign.text));
  }

  private followReplaced(text: Node, given: readonly Node[]) {
    const [from, to] = given;
    if (!from || !to || !isStringLiteral(from) || !isStringLiteral(to)) return this.giveUp(text);
    this.followTexts(text, (value) => value.replace(from.text, () => to.text));
  }

  private followTexts(node: Node, change: (text: string) => string | string[]): void {
    const { values, isWhole } = this.valuesOf(node);
    if (!isWhole) this.giveUp(node);
    for (const text of values.flatMap(change)) this.found(text, node, this.sink);
  }

  private followTemplate(node: TemplateExpression) {
    let texts = [node.head.text];
    for (const { expression, literal } of node.templateSpans) {
      const { values, isWhole } = this.valuesOf(expression);
      if (!isWhole) return this.giveUp(node);
      texts = texts.flatMap((text) => values.map((value) => text + value + literal.text));
      if (texts.length > MOST_FORMS) return this.giveUp(node);
    }
    for (const text of texts) this.found(text, node, this.sink);
  }

  /** All values of an expression. `isWhole` is false when some are unknown. */
  private valuesOf(node: Node): { values: string[]; isWhole: boolean } {
    if (this.nesting === DEEPEST_TEMPLATE) return { values: [], isWhole: false };
    const values = new Set<string>();
    const own = new TextFlow(this.code, (text) => values.add(text), this.nesting + 1);
    own.trace(node, this.sink, this.frame);
    return { values: [...values], isWhole: values.size > 0 && !own.unknown.size };
  }

  private followSymbol(symbol: CodeSymbol, part: Part, use: Node) {
    const isAlias = symbol.declarations.some((handle) => isImport(handle.kind));
    const origin = isAlias ? this.code.checker.getAliasedSymbol(symbol) : symbol;
    const declarations = origin.declarations.map((handle) => handle.resolve()).filter((node) => node !== undefined);
    if (!declarations.some(isOurs)) return this.giveUp(use);
    for (const declaration of declarations) this.followDeclaration(declaration, part);
  }

  private followDeclaration(node: Node, part: Part) {
    if (!this.isNew(node, `declared ${part}`, this.frame)) return;
    if (isVariableDeclaration(node)) {
      const loop = node.parent.parent;
      if (isForOfStatement(loop)) return this.follow(loop.expression, `*${part}`);
      this.followAll([node.initializer], part);
      if (isIdentifier(node.name)) this.followAssignments(node.name.text, node, part);
    } else if (isBindingElement(node)) this.followBinding(node, part);
    else if (isParameterDeclaration(node)) this.followParameter(node, part);
    else if (isGetAccessorDeclaration(node)) this.followAll(returned(node), part);
    else if (isJsxAttribute(node)) this.followAll([node.initializer], part);
    else if (isPropertyAssignment(node)) this.followAll(sameInList(node), part);
    else if (isShorthandPropertyAssignment(node)) this.followShorthand(node, part);
    else this.followProperty(node, part);
  }

  private followShorthand(node: Node, part: Part): void {
    const value = this.code.checker.getShorthandAssignmentValueSymbol(node);
    if (value) this.followSymbol(value, part, node);
  }

  private followBinding(node: Node, part: Part): void {
    if (!isBindingElement(node)) return;
    this.followAll([node.initializer], part);
    const pattern = node.parent;
    if (isObjectBindingPattern(pattern)) {
      const name = (node.propertyName ?? node.name) as Node;
      const property = this.code.propertyOf(this.code.typeAt(pattern))(lastName(name));
      if (!property) this.giveUp(node);
      for (const each of property ?? []) this.followDeclaration(each, part);
    } else if (isArrayBindingPattern(pattern)) {
      const holder = pattern.parent as Node;
      const at = node.dotDotDotToken ? '' : String(pattern.elements.indexOf(node));
      if (isParameterDeclaration(holder)) this.followParameter(holder, at + part);
      else if (isVariableDeclaration(holder) && holder.initializer) {
        if (isCallOf(holder.initializer, 'useState')) {
          this.follow(holder.initializer, part);
          this.followSetter(pattern.elements[1], part);
        } else if (isForOfStatement(holder.parent.parent)) this.follow(holder.initializer, `*${at}${part}`);
        else this.follow(holder.initializer, at + part);
      } else if (isVariableDeclaration(holder) && isForOfStatement(holder.parent.parent))
        this.follow(holder.parent.parent.expression, `*${at}${part}`);
    }
  }

  private followSetter(setter: Node | undefined, part: Part): void {
    for (const call of this.code.calls.get((setter && nameOf(setter)) ?? '') ?? [])
      if (call.getSourceFile() === setter?.getSourceFile()) this.followAll([call.arguments?.[0]], part);
  }

  private followAssignments(name: string, declaration: Node, part: Part): void {
    for (const { target, value } of this.code.assignments.get(name) ?? [])
      if (this.refersTo(target, [declaration])) this.follow(value, part);
  }

  private refersTo(node: Node, declarations: readonly Node[]): boolean {
    const name = isPropertyAccessExpression(node) ? node.name : node;
    const symbol = this.code.symbolAt(name);
    return symbol?.declarations.some((handle) => declarations.includes(handle.resolve() as Node)) ?? false;
  }

  /** A property that a type declares: every place that writes it. */
  private followProperty(node: Node, part: Part) {
    const name = nameOf(node);
    if (!name) return this.giveUp(node);
    if (isPropertyDeclaration(node)) this.followAll([node.initializer], part);
    for (const write of this.code.writes.get(name) ?? []) {
      if (!this.writesTo(write, name, node)) continue;
      if (isShorthandPropertyAssignment(write)) this.followShorthand(write, part);
      else if (write.initializer) this.follow(write.initializer, part, undefined);
    }
    this.followAssignments(name, node, part);
    for (const spread of this.code.spreads) {
      const holder = this.code.propertyOf(this.code.typeWanted(spread.parent))(name);
      if (!holder?.includes(node)) continue;
      for (const source of this.code.propertyOf(this.code.typeAt(spread.expression))(name) ?? [])
        if (source !== node) this.followDeclaration(source, part);
    }
  }

  private writesTo(write: Write, name: string, declaration: Node): boolean {
    // Ignores types of data from outside.
    if (isAsExpression(declaration.parent.parent as Node)) return false;
    const holder = write.parent;
    const expected = this.code.typeWanted(holder);
    const property = this.code.propertyOf(expected)(name);
    if (property) return property.includes(declaration);
    return this.code.matches(this.code.typeAt(declaration.parent))(this.code.typeAt(holder));
  }

  private followParameter(node: ParameterDeclaration, part: Part) {
    this.followAll([node.initializer], part);
    const owner = node.parent as Node & { parameters: readonly Node[] };
    const index = owner.parameters.indexOf(node);
    for (let frame = this.frame; frame; frame = frame.outer)
      if (frame.owner === owner) {
        const given = frame.call.arguments?.[index];
        return given ? this.follow(given, part, frame.outer) : undefined;
      }
    const user = owner.parent as Node;
    const declared = owner.kind === SyntaxKind.Constructor ? user : nameOf(owner) ? owner : user;
    const name = nameOf(declared);
    if (name) this.followCalls(name, owner, declared, index, part);
    else if (isCallExpression(user) || isNewExpression(user))
      this.followCallback(user, user.arguments?.indexOf(owner as unknown as Expression) ?? -1, index, part);
    else this.giveUp(node);
  }

  /** Follows what `taker` passes to the callback in its argument `at`. */
  private followCallback(taker: Call, at: number, index: number, part: Part) {
    if (isPropertyAccessExpression(taker.expression)) {
      const { name, expression } = taker.expression;
      if (CALLBACKS.test(name.text)) return index === 0 ? this.follow(expression, `*${part}`) : undefined;
      if (name.text === 'then') return this.follow(expression, part);
    }
    const target = this.code.calledBy(taker);
    const slot = target && (target as Node & { parameters?: readonly Node[] }).parameters?.[at];
    const name = slot && nameOf(slot);
    if (name && isOurs(slot)) this.followCalls(name, slot, slot, index, part);
    else this.giveUp(taker);
  }

  private followCalls(name: string, owner: Node, declared: Node, index: number, part: Part): void {
    const expected = isPropertyAssignment(declared)
      ? this.code.propertyOf(this.code.typeWanted(declared.parent))(name)
      : undefined;
    const meant = [declared, ...(expected ?? [])];
    for (const call of this.code.calls.get(name) ?? []) {
      const given = call.arguments ?? [];
      const spread = given.findIndex(isSpreadElement);
      const value = spread >= 0 && spread <= index ? given[spread] : given[index];
      if (!value) continue;
      const target = this.code.calledBy(call);
      if (target !== owner && !this.refersTo(call.expression, meant)) continue;
      if (isSpreadElement(value)) this.follow(value.expression, index - spread + part, undefined);
      else this.follow(value, part, undefined);
    }
    for (const { call, index: at } of this.code.handedOn.get(name) ?? []) {
      const handed = call.arguments?.[at];
      if (handed && this.refersTo(handed, meant)) this.followCallback(call, at, index, part);
    }
  }
}

/** What is called by these names gives a text in the user's language. */
export const isTranslation = (name: string) => name === 't' || name === 'translate';
