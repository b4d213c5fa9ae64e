import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { DOCUMENTS, USER_LOCAL_FILE_FOLDER } from '../../config/folders.ts';
import { DEFAULT_PERSONA, type Persona } from '../../models/User.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { tellError } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { copyIfUserSelectedImage, requirePicture } from '../utils/pickedImages.ts';
import { UnfinishedWork } from '../utils/UnfinishedWork.ts';
import { areObjectsEqual } from '../utils/values.ts';

interface ProfileState {
  isLoaded: boolean;
  stored: Persona;
  /** Since the screen was opened. A picture is an address here. */
  changes: Partial<Persona>;
  /** Characters may know the user by the stored name. */
  isSavedBefore: boolean;
  /** Replies come from a service to which the persona is sent. */
  usesCloud: boolean;
  isSaving: boolean;
}

/** The user, as characters see them unless a set-up says otherwise. */
export class Profile {
  readonly state = createStore<ProfileState>(() => ({
    isLoaded: false,
    stored: DEFAULT_PERSONA,
    changes: {},
    isSavedBefore: false,
    usesCloud: false,
    isSaving: false,
  }));
  private readonly unsaved = new UnfinishedWork('unsaved_profile');

  constructor(private readonly translate: (text: string) => string = (text) => text) {}

  /** Call `close` whenever the screen is left. */
  async open(): Promise<void> {
    const changes = await this.unsaved.offer(async (json) => {
      const changes: Partial<Persona> = JSON.parse(json);
      const stored = await UserSettingsService.getDefaultPersona();
      return areObjectsEqual({ ...stored, ...changes }, stored) ? null : changes;
    });
    if (changes) this.change(changes);
  }

  /** What isn't saved waits for the next visit. */
  async close(): Promise<void> {
    await this.unsaved.flush();
  }

  /** Also after a visit to another screen: what was changed here stays. */
  async read(): Promise<void> {
    try {
      const [stored, edited, [setUp]] = await Promise.all([
        UserSettingsService.getDefaultPersona(),
        phone.store.get('edited-profile'),
        UserSettingsService.getInferenceSettings(),
      ]);
      this.state.setState({ stored, isSavedBefore: edited !== null, usesCloud: setUp?.type !== 'local' });
    } catch (error) {
      tellError(error, this.translate);
    } finally {
      this.state.setState({ isLoaded: true });
    }
  }

  change(changes: Partial<Persona>): void {
    this.state.setState((state) => ({ changes: { ...state.changes, ...changes } }));
    this.unsaved.keep(() => this.texts());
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
      (error) => tellError(error, this.translate),
    );
  }

  /** True once all is stored. What wasn't changed stays as it is, whether it had been read or not. */
  async save(): Promise<boolean> {
    const { changes, isSaving } = this.state.getState();
    if (isSaving) return false;
    this.state.setState({ isSaving: true });
    try {
      const persona = { ...(await UserSettingsService.getDefaultPersona()), ...changes };
      const picture = { uri: persona.profileImg };
      const profileImg = await copyIfUserSelectedImage(picture, USER_LOCAL_FILE_FOLDER, crypto.randomUUID());
      await UserSettingsService.saveDefaultPersona({ ...persona, profileImg });
      await this.unsaved.forget();
      return true;
    } catch (error) {
      tellError(error, this.translate);
      return false;
    } finally {
      this.state.setState({ isSaving: false });
    }
  }
}

/** What the fields show. The picture is an address, or null. */
export function shownPersona({ stored, changes }: ProfileState): Persona {
  const { profileImg } = stored;
  return { ...stored, profileImg: profileImg ? `file://${DOCUMENTS}/${profileImg}` : null, ...changes };
}
