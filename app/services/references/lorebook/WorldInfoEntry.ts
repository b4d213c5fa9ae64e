/** How secondary keys combine. Lorebook files contain the numbers of these enums. */
export enum WorldInfoLogic {
  AND_ANY = 0,
  NOT_ALL = 1,
  NOT_ANY = 2,
  AND_ALL = 3,
}

export enum WorldInfoPosition {
  before = 0,
  after = 1,
  ANTop = 2,
  ANBottom = 3,
  atDepth = 4,
  EMTop = 5,
  EMBottom = 6,
}

/** Before or after the example messages. */
export enum WorldInfoAnchorPosition {
  before = 0,
  after = 1,
}

export enum WorldInfoRole {
  SYSTEM = 0,
  USER = 1,
  ASSISTANT = 2,
}

/** An entry of a lorebook. The values come from a file and may have other types than these. */
export interface WorldInfoEntry {
  /** Names of inclusion groups, separated by commas. Only one entry of each group activates. */
  group: string;
  uid: number | string;
  groupWeight: number;
  world: string;
  content: string;
  keys: string[];
  keysecondary: string[];
  /** Whether secondary keys count. */
  selective: boolean;
  /** Higher comes first. */
  order: number;
  /** Percent; used only with `useProbability`. */
  probability: number;
  caseSensitive?: boolean;
  constant?: boolean;
  disable?: boolean;
  /** "@@activate" and "@@dont_activate" override the keys. */
  decorators?: string[];
  position?: WorldInfoPosition;
  depth?: number;
  role?: WorldInfoRole;
  preventRecursion?: boolean;
  delayUntilRecursion?: boolean | number;
  /** Like `delay`, `sticky` and `scanDepth` a number of messages. */
  cooldown?: number;
  delay?: number;
  excludeRecursion?: boolean;
  /** In its group, the order decides instead of chance. */
  groupOverride?: boolean;
  matchWholeWords?: boolean;
  scanDepth?: number;
  selectiveLogic?: WorldInfoLogic;
  sticky?: number;
  useGroupScoring?: boolean;
  useProbability?: boolean;
}
