import { createStore } from 'zustand/vanilla';
import { UserService } from '../settings/UserService.ts';
import { USER_SETTING_DEFAULTS, UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { tellError, tellInvalidSettings } from '../utils/alerts.ts';
import { readWhole } from '../utils/numbers.ts';

const { G_ATTN_N, G_ATTN_W } = UserSettingKey;

export const EXTENSION_PRESETS = [
  { name: 'x2', n: '2', w: '512' },
  { name: 'x4', n: '4', w: '512' },
  { name: 'x8', n: '8', w: '1024' },
  { name: 'x16', n: '16', w: '1024' },
] as const;

interface ContextExtensionState {
  /** As typed: the factor and the width of the groups. */
  n: string;
  w: string;
  error: string | null;
}

/** How far the engine stretches its context. Stored when the screen is left. */
export class ContextExtension {
  readonly state = createStore<ContextExtensionState>(() => ({
    n: String(USER_SETTING_DEFAULTS[G_ATTN_N]),
    w: String(USER_SETTING_DEFAULTS[G_ATTN_W]),
    error: null,
  }));
  /** What shows is the user's, not only a default. */
  private isKnown = false;

  async open(): Promise<void> {
    try {
      const stored = await UserSettingsService.getMultipleSettings([G_ATTN_N, G_ATTN_W]);
      if (!this.isKnown) this.set({ n: String(stored[G_ATTN_N]), w: String(stored[G_ATTN_W]) });
    } catch (error) {
      tellError(error);
    }
  }

  set(texts: { n?: string; w?: string }): void {
    this.isKnown = true;
    this.state.setState(texts);
  }

  /** For every removal of the screen, before it happens. False: it stays, and the user is told. */
  leave(): boolean {
    const { n, w } = this.state.getState();
    const [factor, width] = [readWhole(n), readWhole(w)];
    if (Number.isNaN(factor) || Number.isNaN(width)) {
      this.state.setState({ error: 'Invalid Group Attention values' });
      tellInvalidSettings();
      return false;
    }
    if (this.isKnown) this.save(factor, width).catch(tellError);
    return true;
  }

  private async save(factor: number, width: number): Promise<void> {
    await UserSettingsService.saveSetting(G_ATTN_N, factor);
    await UserSettingsService.saveSetting(G_ATTN_W, width);
    await UserService.clearCaches();
  }
}
