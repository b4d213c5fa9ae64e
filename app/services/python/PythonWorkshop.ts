/*
 * Keeps the state of a Python editor screen in one store and runs scripts and installs through the
 * `phone` port. `busy` is the lock that runs and installs share: both return at once while it is
 * set, and its `stop` aborts the signal they passed on. A failed run or install becomes an output
 * marked as an error instead of an exception. Typed code goes to the store and to a draft, which
 * `open` reads back on the next visit.
 */
import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { APP_DATA_PATH } from '../../config/folders.ts';
import { t } from '../../i18n/translation.ts';
import { VEYRA_PYTHON_APP } from '../../models/apps/VEYRA_APPS.ts';
import { isConfirmed, tellError } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { getFolderSize } from '../utils/files.ts';
import { UnsavedDraft } from '../utils/UnsavedDraft.ts';

export interface Output {
  text: string;
  isError: boolean;
}

export interface PythonPackage {
  name: string;
  /** In bytes. */
  size: number;
}

interface WorkshopState {
  code: string;
  scriptOutput: Output;
  packageName: string;
  /**
   * Null until an install has ended. A stopped install leaves the earlier output here.
   */
  packageOutput: Output | null;
  packages: PythonPackage[];
  /** The running operation, and how to stop it. */
  busy: { text: string; stop?: () => void } | null;
}

/**
 * Each folder directly in here counts as one package, and its name is enough to delete it.
 */
const SITE_PACKAGES = `${APP_DATA_PATH}/${VEYRA_PYTHON_APP.app_data_dirname}/site-packages`;

const SCRIPT = 'unsaved_python_script';
/**
 * Also marks an untouched editor: `open` restores only over exactly this text, and `clear` doesn't
 * ask before removing it.
 */
const FIRST_SCRIPT = 'print("Hello Veyra!")\n';

/**
 * With `||` an empty message also becomes the translated text.
 */
const reasonOf = (error: unknown) => messageOf(error) || t('Unknown error');

/** Runs the user's Python script, and manages the installed packages. */
export class PythonWorkshop {
  readonly state = createStore<WorkshopState>(() => ({
    code: FIRST_SCRIPT,
    scriptOutput: { text: `> ${t('Ready to run...')}`, isError: false },
    packageName: '',
    packageOutput: null,
    packages: [],
    busy: null,
  }));

  private readonly unsaved = new UnsavedDraft(SCRIPT);

  /** Restores the script of the last visit. Call `close` when the screen closes. */
  async open(): Promise<void> {
    const json = await phone.store.get(SCRIPT);
    const code = json && JSON.parse(json).code;
    // Reading the store takes time, and the user may have typed meanwhile; that text must win over
    // the saved one. An empty saved script leaves the example in place.
    if (code && this.state.getState().code === FIRST_SCRIPT) this.state.setState({ code });
  }

  close(): Promise<void> {
    this.state.getState().busy?.stop?.();
    return this.unsaved.flush();
  }

  write(code: string): void {
    this.state.setState({ code });
    // The draft must keep the shape `{ code }`, because `open` parses it.
    this.unsaved.save(() => ({ code }));
  }

  async clear(): Promise<void> {
    const { code } = this.state.getState();
    const isWorthAsking = code.trim() && code !== FIRST_SCRIPT;
    const question = 'The script will be gone for good.';
    const clear = { text: 'Clear', style: 'destructive' } as const;
    // Clearing through `write` also replaces the draft; otherwise the next `open` could bring the
    // old script back.
    if (!isWorthAsking || (await isConfirmed('Clear the editor?', question, clear))) this.write('');
  }

  /** Starts the interpreter early, so that the first script runs without delay. */
  warmUp(): void {
    phone.VeyraNativeUtils.execPython('').catch(console.error);
  }

  async getInstalledPackages(): Promise<void> {
    try {
      const folders = (await phone.files.list(SITE_PACKAGES)).filter(({ isFolder }) => isFolder);
      // Promise.all keeps the order of `folders`, so the index below pairs each size with its
      // name. If one size fails, the whole listing does, and the previous list stays.
      const sizes = await Promise.all(folders.map(({ path }) => getFolderSize(path)));
      this.state.setState({ packages: folders.map(({ name }, index) => ({ name, size: sizes[index] ?? 0 })) });
    } catch (error) {
      console.log('The packages could not be listed:', messageOf(error));
    }
  }

  async handleRunScript(): Promise<void> {
    const { code, busy } = this.state.getState();
    // No await lies between this check and setting `busy`, so a second press can't start a second
    // run.
    if (busy) return;
    const running = new AbortController();
    this.state.setState({ busy: { text: t('Running script...'), stop: () => running.abort() } });
    // Both handlers return an Output, so a rejected call still reaches the line that clears
    // `busy`.
    const scriptOutput = await phone.VeyraNativeUtils.execPython(code, running.signal).then(
      (text) => ({ text, isError: false }),
      (error) => ({ text: `> ${t('Running script...')}\n\n${t('Error')}:\n${reasonOf(error)}`, isError: true }),
    );
    this.state.setState({ scriptOutput, busy: null });
  }

  async handleInstall(name: string): Promise<void> {
    if (this.state.getState().busy || !name.trim()) return;
    const installing = new AbortController();
    this.state.setState({ busy: { text: t('Installing {{name}}...', { name }), stop: () => installing.abort() } });
    const packageOutput = await phone.VeyraNativeUtils.installPipPackage(name, installing.signal).then(
      (text) => ({ text, isError: false }),
      (error) => ({ text: `${t('Error installing {{name}}:', { name })}\n${reasonOf(error)}`, isError: true }),
    );
    // Stopping isn't shown as an error. An install that succeeded in spite of the abort has
    // `isError` false, so it is still reported and listed.
    const isStopped = packageOutput.isError && installing.signal.aborted;
    this.state.setState(isStopped ? { busy: null } : { packageOutput, busy: null });
    if (!packageOutput.isError) await this.getInstalledPackages();
  }

  async handleDelete(name: string): Promise<void> {
    const question =
      'Are you sure you want to delete the package "{{name}}"? Other packages may depend on it; deleting it could break them. This action cannot be undone.';
    if (!(await isConfirmed('Delete Package', question, { text: 'Delete', style: 'destructive' }, { name }))) return;
    try {
      await phone.files.delete(`${SITE_PACKAGES}/${name}`);
      // Runs only after the folder is deleted, and filters the list as it is now, not as it was
      // before the question.
      this.state.setState(({ packages }) => ({ packages: packages.filter((one) => one.name !== name) }));
    } catch (error) {
      tellError(error);
    }
  }
}
