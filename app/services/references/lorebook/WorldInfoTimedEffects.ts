import { getStringHash } from '../../utils/getStringHash.ts';
import type { WorldInfoEntry } from './WorldInfoEntry.ts';

interface TimedEffect {
  /** Hash of the whole entry. */
  hash: number;
  /** Like `end` a number of messages. */
  start: number;
  end: number;
  /** Kept while no message has been added. */
  protected: boolean;
}

type EffectType = 'sticky' | 'cooldown';

const EFFECT_TYPES: EffectType[] = ['sticky', 'cooldown'];

/** Effects of all chats until the app ends, by world and uid. */
const timedWorldInfo: Record<EffectType, Map<string, TimedEffect>> = { sticky: new Map(), cooldown: new Map() };

const hashes = new WeakMap<WorldInfoEntry, number>();

/** Effects of earlier scans: sticky entries, entries on cooldown, and delayed ones. */
export class WorldInfoTimedEffects {
  private readonly active = {
    sticky: new Set<WorldInfoEntry>(),
    cooldown: new Set<WorldInfoEntry>(),
    delay: new Set<WorldInfoEntry>(),
  };

  constructor(
    /** How many messages the chat has. */
    private readonly messageCount: number,
    private readonly entries: WorldInfoEntry[],
  ) {}

  isEffectActive(type: EffectType | 'delay', entry: WorldInfoEntry): boolean {
    return this.active[type].has(entry);
  }

  checkTimedEffects(): void {
    for (const type of EFFECT_TYPES) {
      for (const [key, effect] of timedWorldInfo[type]) {
        if (!this.resume(type, effect)) timedWorldInfo[type].delete(key);
      }
    }
    for (const entry of this.entries) {
      if (entry.delay && this.messageCount < entry.delay) this.active.delay.add(entry);
    }
  }

  setTimedEffects(activated: Iterable<WorldInfoEntry>): void {
    for (const entry of activated) {
      for (const type of EFFECT_TYPES) {
        if (entry[type] && !timedWorldInfo[type].has(keyOf(entry))) this.record(type, entry, false);
      }
    }
  }

  /** False when the effect has ended. */
  private resume(type: EffectType, effect: TimedEffect): boolean {
    if (this.messageCount <= effect.start && !effect.protected) return false;
    const isOver = this.messageCount >= effect.end;
    const entry = this.entries.find((one) => hashOf(one) === effect.hash);
    // It may belong to another chat's lorebook.
    if (!entry) return !isOver;
    if (!entry[type]) return false;
    if (!isOver) this.active[type].add(entry);
    else if (type === 'sticky' && entry.cooldown) this.record('cooldown', entry, true);
    return !isOver;
  }

  private record(type: EffectType, entry: WorldInfoEntry, isProtected: boolean): void {
    timedWorldInfo[type].set(keyOf(entry), {
      hash: hashOf(entry),
      start: this.messageCount,
      end: this.messageCount + Number(entry[type]),
      protected: isProtected,
    });
  }
}

const keyOf = ({ world, uid }: WorldInfoEntry) => `${world}.${uid}`;

function hashOf(entry: WorldInfoEntry): number {
  const hash = hashes.get(entry) ?? getStringHash(JSON.stringify(entry));
  hashes.set(entry, hash);
  return hash;
}
