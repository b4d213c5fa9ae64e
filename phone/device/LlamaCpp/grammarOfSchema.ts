/** The part of JSON Schema that tools use to describe their arguments. */
interface Schema {
  type?: string | string[];
  const?: unknown;
  enum?: unknown[];
  anyOf?: Schema[];
  oneOf?: Schema[];
  items?: Schema;
  properties?: Record<string, Schema>;
  required?: string[];
  maxLength?: unknown;
}

const LONGEST_BLOCK = 1000;

/**
 * Rules that all grammars share. All of them limit the length, because a small model could otherwise write forever. The
 * engine repeats a rule fewer than 2,000 times, so long texts consist of blocks.
 */
const RULES = `
text ::= "\\"" block{0,2} character{0,999} "\\""
filled ::= "\\"" visible block{0,2} character{0,999} "\\""
block ::= character{${LONGEST_BLOCK}}
visible ::= [^"\\\\\\x7F\\x00-\\x20] | escaped
character ::= [^"\\\\\\x7F\\x00-\\x1F] | escaped
escaped ::= "\\\\" (["\\\\/bfnrt] | "u" [0-9a-fA-F]{4})
integer ::= "-"? ("0" | [1-9] [0-9]{0,15})
number ::= integer ("." [0-9]{1,16})? ([eE] [-+]? [0-9]{1,3})?
simple ::= text | number | "true" | "false" | "null"
list ::= "[" (simple (comma simple){0,49})? "]"
object ::= "{" (text colon (simple | list) (comma text colon (simple | list)){0,49})? "}"
value ::= simple | list | object
comma ::= "," " "?
colon ::= ":" " "?
`;

/** A GBNF grammar for JSON that matches the schema. Required texts must not be empty. */
export function grammarOfSchema(schema: string): string {
  const parts: string[] = [];
  const root = ruleOf(JSON.parse(schema), parts);
  return [`root ::= ${root}`, ...parts].join('\n') + RULES;
}

/** Creates a named rule, so that repeated parts exist only once. Otherwise a deep schema could fill the memory. */
function named(rule: string, parts: string[]): string {
  if (/^\w*$/.test(rule)) return rule;
  const name = `part-${parts.length}`;
  parts.push(`${name} ::= ${rule}`);
  return name;
}

function ruleOf(schema: Schema, parts: string[], isRequired = false): string {
  const { type, items, properties } = schema;
  const choices = schema.enum ?? ('const' in schema ? [schema.const] : undefined);
  if (choices) return oneOf(choices.map(literal));
  const types = Array.isArray(type) ? [...new Set(type)] : [];
  const kinds = schema.anyOf ?? schema.oneOf ?? types.map((one) => ({ ...schema, type: one }));
  if (kinds.length) return oneOf(kinds.map((kind) => ruleOf(kind, parts, isRequired)));
  switch (type) {
    case 'string':
      return textOf(schema, isRequired);
    case 'integer':
    case 'number':
      return type;
    case 'boolean':
      return '("true" | "false")';
    case 'null':
      return '"null"';
    case 'array': {
      const item = named(ruleOf(items ?? {}, parts), parts);
      return `"[" (${item} (comma ${item}){0,49})? "]"`;
    }
    case 'object':
      return properties ? objectWith(properties, schema.required ?? [], parts) : 'object';
    default:
      return 'value';
  }
}

/** `maxLength` comes from a server and can be anything. */
function textOf({ maxLength }: Schema, isRequired: boolean): string {
  const longest = typeof maxLength === 'number' && maxLength >= 0 ? Math.floor(maxLength) : Number.POSITIVE_INFINITY;
  if (longest > LONGEST_BLOCK) return isRequired ? 'filled' : 'text';
  if (longest === 0) return literal('');
  const rest = `character{0,${longest - 1}}`;
  return isRequired ? `"\\"" visible ${rest} "\\""` : `"\\"" (character ${rest})? "\\""`;
}

/** Required properties come first. The others are optional. */
function objectWith(properties: Record<string, Schema>, required: string[], parts: string[]): string {
  const entries = Object.entries(properties);
  const member = ([name, schema]: [string, Schema]) =>
    `${literal(name)} colon ${ruleOf(schema, parts, required.includes(name))}`;
  const needed = entries.filter(([name]) => required.includes(name)).map(member);
  const others = entries.filter(([name]) => !required.includes(name)).map(member);
  if (needed.length) return `"{" ${needed.join(' comma ')} ${others.map((one) => `(comma ${one})?`).join(' ')} "}"`;
  const beginnings: string[] = [];
  let behind = '';
  for (const other of others.reverse()) {
    const first = named(other, parts);
    beginnings.unshift(`${first} ${behind}`);
    behind = named(`(comma ${first})? ${behind}`, parts);
  }
  return others.length ? `"{" ${oneOf(beginnings)}? "}"` : '"{" "}"';
}

const oneOf = (rules: string[]) => `(${rules.join(' | ')})`;

/** A JSON value as a literal of the grammar. */
const literal = (value: unknown) => JSON.stringify(JSON.stringify(value));
