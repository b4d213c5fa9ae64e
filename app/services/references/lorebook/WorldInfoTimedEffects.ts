import { getStringHash } from './getStringHash.ts';
import type { WorldInfoEntry } from './WorldInfoEntry.ts';

interface TimedEffect {
  /** Of the entry with all its fields. */
  hash: number;
  /** This and the end are numbers of messages. */
  start: number;
  end: number;
  /** It stays in a chat that hasn't advanced. */
  protected: boolean;
}

type Lasting = 'sticky' | 'cooldown';

const LASTING: Lasting[] = ['sticky', 'cooldown'];

/** Of all chats, for as long as the app runs; by world and uid. */
const timedWorldInfo: Record<Lasting, Map<string, TimedEffect>> = { sticky: new Map(), cooldown: new Map() };

const hashes = new WeakMap<WorldInfoEntry, number>();

/** What holds for one scan because of earlier ones: entries that stick, that rest, or that come only later. */
export class WorldInfoTimedEffects {
  private readonly active = {
    sticky: new Set<WorldInfoEntry>(),
    cooldown: new Set<WorldInfoEntry>(),
    delay: new Set<WorldInfoEntry>(),
  };

  constructor(
    /** The number of messages in the chat. */
    private readonly clock: number,
    private readonly entries: WorldInfoEntry[],
  ) {}

  isEffectActive(type: Lasting | 'delay', entry: WorldInfoEntry): boolean {
    return this.active[type].has(entry);
  }

  checkTimedEffects(): void {
    for (const type of LASTING) {
      for (const [key, effect] of timedWorldInfo[type]) {
        if (!this.takeUp(type, effect)) timedWorldInfo[type].delete(key);
      }
    }
    for (const entry of this.entries) {
      if (entry.delay && this.clock < entry.delay) this.active.delay.add(entry);
    }
  }

  setTimedEffects(activated: Iterable<WorldInfoEntry>): void {
    for (const entry of activated) {
      for (const type of LASTING) {
        if (entry[type] && !timedWorldInfo[type].has(keyOf(entry))) this.record(type, entry, false);
      }
    }
  }

  /** False for an effect that is over. */
  private takeUp(type: Lasting, effect: TimedEffect): boolean {
    if (this.clock <= effect.start && !effect.protected) return false;
    const isOver = this.clock >= effect.end;
    const entry = this.entries.find((one) => hashOf(one) === effect.hash);
    // It may belong to another chat's lorebook.
    if (!entry) return !isOver;
    if (!entry[type]) return false;
    if (!isOver) this.active[type].add(entry);
    else if (type === 'sticky' && entry.cooldown) this.record('cooldown', entry, true);
    return !isOver;
  }

  private record(type: Lasting, entry: WorldInfoEntry, isProtected: boolean): void {
    timedWorldInfo[type].set(keyOf(entry), {
      hash: hashOf(entry),
      start: this.clock,
      end: this.clock + Number(entry[type]),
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
