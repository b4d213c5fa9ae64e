import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { DOCUMENTS, USER_LOCAL_FILE_FOLDER } from '../../config/folders.ts';
import { DEFAULT_PERSONA, type Persona } from '../../models/User.ts';
import { clearLLMCaches } from '../engines/clearLLMCaches.ts';
import { deleteUnusedPortraits, withCorrected } from '../engines/personas.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { tellError } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { copyIfUserSelectedImage, discardPicked, requirePicture } from '../utils/pickedImages.ts';
import { UnsavedDraft } from '../utils/UnsavedDraft.ts';
import { areObjectsEqual } from '../utils/values.ts';

const { SAVED_INFERENCE_SETTINGS } = UserSettingKey;

interface ProfileState {
  isLoaded: boolean;
  stored: Persona;
  /** Changes since the screen was opened. The picture is an address here. */
  changes: Partial<Persona>;
  /** The profile was saved before, so characters may remember the stored name. */
  isSavedBefore: boolean;
  /** The replies come from an online service, which gets the persona. */
  usesCloud: boolean;
  isSaving: boolean;
}

/** The default persona of the user. */
export class Profile {
  readonly state = createStore<ProfileState>(() => ({
    isLoaded: false,
    stored: DEFAULT_PERSONA,
    changes: {},
    isSavedBefore: false,
    usesCloud: false,
    isSaving: false,
  }));
  private readonly unsaved = new UnsavedDraft('unsaved_profile');

  /** Call `close` whenever the screen is left. */
  async open(): Promise<void> {
    const changes = await this.unsaved.offerToRestore(async (json) => {
      const changes: Partial<Persona> = JSON.parse(json);
      const stored = await UserSettingsService.getDefaultPersona();
      return areObjectsEqual({ ...stored, ...changes }, stored) ? null : changes;
    });
    if (changes) this.change(changes);
  }

  /** Stores unsaved changes for the next visit. */
  async close(): Promise<void> {
    await this.unsaved.flush();
  }

  /** Called whenever the screen gets the focus. Keeps the changes. */
  async read(): Promise<void> {
    try {
      const [stored, edited, [setUp], saved] = await Promise.all([
        UserSettingsService.getDefaultPersona(),
        phone.store.get('edited-profile'),
        UserSettingsService.getInferenceSettings(),
        UserSettingsService.getSetting(SAVED_INFERENCE_SETTINGS),
      ]);
      // Some characters may have an engine of their own.
      const engines = [setUp, ...saved.filter(({ attachedCharId }) => attachedCharId)];
      const usesCloud = engines.some(({ type }) => type !== 'local');
      this.state.setState({ stored, isSavedBefore: edited !== null, usesCloud });
    } catch (error) {
      tellError(error);
    } finally {
      this.state.setState({ isLoaded: true });
    }
  }

  change(changes: Partial<Persona>): void {
    this.state.setState((state) => ({ changes: { ...state.changes, ...changes } }));
    this.unsaved.save(() => this.texts());
  }

  private texts(): Partial<Persona> {
    const { profileImg: _, ...texts } = this.state.getState().changes;
    return texts;
  }

  async selectPicture(): Promise<void> {
    const picked = await phone.images.pick({ media: 'photos' }).catch((error) => {
      console.error('No picture was picked:', messageOf(error));
    });
    const uri = picked?.files[0]?.uri;
    if (!uri) return;
    await requirePicture(uri).then(
      () => this.change({ profileImg: uri }),
      (error) => tellError(error),
    );
  }

  /** Returns whether it was saved. Only changed values are replaced. */
  async save(): Promise<boolean> {
    const { changes, isSaving } = this.state.getState();
    if (isSaving) return false;
    this.state.setState({ isSaving: true });
    try {
      const before = await UserSettingsService.getDefaultPersona();
      const persona = { ...before, ...changes };
      const picture = { uri: persona.profileImg };
      const profileImg = await copyIfUserSelectedImage(picture, USER_LOCAL_FILE_FOLDER, crypto.randomUUID());
      const saved = { ...persona, profileImg };
      await UserSettingsService.saveDefaultPersona(saved);
      const engines = await UserSettingsService.getSetting(SAVED_INFERENCE_SETTINGS);
      await UserSettingsService.saveSetting(SAVED_INFERENCE_SETTINGS, withCorrected(engines, before, saved));
      await this.unsaved.delete();
      // Engines on this device keep what they have read of the former profile.
      if (saved.name !== before.name || saved.desc !== before.desc) await clearLLMCaches().catch(console.warn);
      await Promise.all([deleteUnusedPortraits(), discardPicked(persona.profileImg ?? '')]).catch(console.warn);
      return true;
    } catch (error) {
      tellError(error);
      return false;
    } finally {
      this.state.setState({ isSaving: false });
    }
  }
}

/** The stored values with the changes. The picture is an address, or null. */
export function shownPersona({ stored, changes }: ProfileState): Persona {
  const { profileImg } = stored;
  return { ...stored, profileImg: profileImg ? `file://${DOCUMENTS}/${profileImg}` : null, ...changes };
}
