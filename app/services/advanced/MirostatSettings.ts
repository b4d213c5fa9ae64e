import { createStore } from 'zustand/vanilla';
import { UserService } from '../settings/UserService.ts';
import { tellError } from '../utils/alerts.ts';
import { DebouncedWriter } from '../utils/DebouncedWriter.ts';
import { readDecimal } from '../utils/numbers.ts';

type Name = 'tau' | 'eta';

/** Values for fields without a number. */
const FALLBACK: Record<Name, string> = { tau: '5.0', eta: '0.1' };
const SAVE: Record<Name, (value: number) => Promise<void>> = {
  tau: (value) => UserService.setMirostatTauSetting(value),
  eta: (value) => UserService.setMirostatEtaSetting(value),
};

/** The two values of the Mirostat sampler, stored half a second after the last change. */
export class MirostatSettings {
  readonly state = createStore<Record<Name, string>>(() => FALLBACK);
  private readonly changed = new Set<Name>();
  private isLeft = false;
  private readonly writer = new DebouncedWriter();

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

  /** Afterwards, fields without a number keep their stored value. */
  leave(): void {
    this.isLeft = true;
  }

  set(name: Name, text: string): void {
    this.changed.add(name);
    this.state.setState({ [name]: text });
    this.writer.schedule(() => this.save());
  }

  private async save(): Promise<void> {
    const texts = this.state.getState();
    for (const name of [...this.changed]) {
      this.changed.delete(name);
      const value = readDecimal(texts[name]);
      if (!Number.isNaN(value)) await SAVE[name](value).catch(tellError);
      else if (!this.isLeft) this.set(name, FALLBACK[name]);
    }
  }
}
