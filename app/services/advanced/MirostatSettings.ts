import { createStore } from 'zustand/vanilla';
import { UserService } from '../settings/UserService.ts';
import { tellError } from '../utils/alerts.ts';
import { readDecimal } from '../utils/numbers.ts';
import { debounce } from '../utils/values.ts';

const SAVE_AFTER_MS = 500;

type Name = 'tau' | 'eta';

/** What a field falls back to when it holds no number. */
const START: Record<Name, string> = { tau: '5.0', eta: '0.1' };
const SAVE: Record<Name, (value: number) => Promise<void>> = {
  tau: (value) => UserService.setMirostatTauSetting(value),
  eta: (value) => UserService.setMirostatEtaSetting(value),
};

/** The two values of the Mirostat sampler, stored half a second after the last change. */
export class MirostatSettings {
  readonly state = createStore<Record<Name, string>>(() => START);
  private readonly changed = new Set<Name>();
  private readonly saveSoon = debounce(() => this.save(), SAVE_AFTER_MS);

  async open(): Promise<void> {
    try {
      const [tau, eta] = await Promise.all([UserService.getMirostatTauSetting(), UserService.getMirostatEtaSetting()]);
      const stored = { tau: String(tau), eta: String(eta) };
      // What was typed meanwhile is newer.
      for (const name of this.changed) delete (stored as Partial<Record<Name, string>>)[name];
      this.state.setState(stored);
    } catch (error) {
      tellError(error);
    }
  }

  set(name: Name, text: string): void {
    this.changed.add(name);
    this.state.setState({ [name]: text });
    this.saveSoon();
  }

  private async save(): Promise<void> {
    const texts = this.state.getState();
    for (const name of [...this.changed]) {
      this.changed.delete(name);
      const value = readDecimal(texts[name]);
      if (Number.isNaN(value)) this.set(name, START[name]);
      else await SAVE[name](value).catch(tellError);
    }
  }
}
