const VERSION =
  /^v?(?:(\d+)!)?(\d+(?:\.\d+)*)(?:[-_.]?(a|b|c|rc|alpha|beta|pre|preview)[-_.]?(\d*))?(?:[-_.]?(?:post|rev|r)[-_.]?(\d*)|-(\d+))?(?:[-_.]?dev[-_.]?(\d*))?(?:\+[a-z0-9._-]+)?$/i;
const STAGES: Record<string, number> = { a: 1, alpha: 1, b: 2, beta: 2, c: 3, rc: 3, pre: 3, preview: 3 };
const FINAL = 4;

interface Version {
  release: number[];
  /** What comes after the release's numbers, the most important first. */
  rest: number[];
  isEarly: boolean;
}

function parse(text: string): Version | undefined {
  const match = VERSION.exec(text.trim());
  if (!match) return;
  const [, epoch, release = '', stage, stageNumber, post, plainPost, dev] = match;
  const later = post ?? plainPost;
  const isDev = dev !== undefined;
  const rank = stage ? (STAGES[stage.toLowerCase()] ?? 0) : isDev && later === undefined ? 0 : FINAL;
  return {
    release: [Number(epoch ?? 0), ...release.split('.').map(Number)],
    rest: [rank, Number(stageNumber ?? 0), later === undefined ? -1 : Number(later), isDev ? Number(dev) : Infinity],
    isEarly: rank < FINAL || isDev,
  };
}

function compare(a: Version, b: Version): number {
  return compareNumbers(a.release, b.release) || compareNumbers(a.rest, b.rest);
}

function compareNumbers(a: number[], b: number[]): number {
  for (let index = 0; index < Math.max(a.length, b.length); index++) {
    const [one, other] = [a[index] ?? 0, b[index] ?? 0];
    if (one !== other) return one < other ? -1 : 1;
  }
  return 0;
}

/** Names such as "1.0" by their order; what is no version comes first. */
export function compareVersions(a: string, b: string): number {
  const [one, other] = [parse(a), parse(b)];
  return one && other ? compare(one, other) : Number(Boolean(one)) - Number(Boolean(other));
}

/** Alpha, beta and the like, and whatever has no number that one can read. */
export const isEarly = (version: string): boolean => parse(version)?.isEarly ?? true;

/** Whether a version is one of ">=1.2, !=1.5.*, <2". */
export function satisfies(version: string, specifiers: string): boolean {
  return specifiers
    .split(',')
    .map((one) => one.trim())
    .filter(Boolean)
    .every((one) => satisfiesOne(version, one));
}

function satisfiesOne(text: string, specifier: string): boolean {
  const [, operator = '', wanted = ''] = /^(===|~=|==|!=|<=|>=|<|>)\s*(\S+)$/.exec(specifier) ?? [];
  if (operator === '===') return text === wanted;
  const isOpen = wanted.endsWith('.*');
  const [version, limit] = [parse(text), parse(wanted.replace(/\.\*$/, ''))];
  if (!version || !limit) return false;
  const order = compare(version, limit);
  const startsAlike = (length: number) =>
    compareNumbers(version.release.slice(0, length), limit.release.slice(0, length)) === 0;
  const isSame = isOpen ? startsAlike(limit.release.length) : order === 0;
  switch (operator) {
    case '==':
      return isSame;
    case '!=':
      return !isSame;
    case '<=':
      return order <= 0;
    case '>=':
      return order >= 0;
    case '<':
      return order < 0;
    case '>':
      return order > 0;
    case '~=':
      return order >= 0 && startsAlike(limit.release.length - 1);
    default:
      return false;
  }
}
