/** How the secondary keys of an entry combine. Files hold the numbers of these lists. */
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

/** One entry of a lorebook. Its values are those of a foreign file, which may hold others than these types say. */
export interface WorldInfoEntry {
  /** Names of inclusion groups, with commas between: of each group one entry at most activates. */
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
  /** Percent; it counts only with `useProbability`. */
  probability: number;
  caseSensitive?: boolean;
  constant?: boolean;
  disable?: boolean;
  /** "@@activate" and "@@dont_activate" overrule the keys. */
  decorators?: string[];
  position?: WorldInfoPosition;
  depth?: number;
  role?: WorldInfoRole;
  preventRecursion?: boolean;
  delayUntilRecursion?: boolean | number;
  /** This and the next are numbers of messages, as are `scanDepth` and `sticky`. */
  cooldown?: number;
  delay?: number;
  excludeRecursion?: boolean;
  /** Wins its group by its order, not by chance. */
  groupOverride?: boolean;
  matchWholeWords?: boolean;
  scanDepth?: number;
  selectiveLogic?: WorldInfoLogic;
  sticky?: number;
  useGroupScoring?: boolean;
  useProbability?: boolean;
}
