import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { SUPPORT_EMAIL, VEYRA_API_URL } from '../../config/services.ts';
import { t } from '../../i18n/translation.ts';
import type { CloudModel } from '../../models/cloudModels.ts';
import { DEFAULT_INFERENCE_SETTINGS, type InferenceSettings } from '../../models/User.ts';
import { openAddress } from '../links/openAddress.ts';
import { showAndStore } from '../settings/showAndStore.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { tell, tellError } from '../utils/alerts.ts';
import { askCloud } from './askCloud.ts';

const SCOPE = 'openid profile email offline_access';
/** Higher limits are shown as "unlimited". */
const HIGHEST_LIMIT = 100_000;

interface CloudAccountState {
  /** The sign-in state is loaded. */
  isReady: boolean;
  settings: InferenceSettings;
  user: { name: string; email: string; picture: string } | null;
  /** Pictures of this month, such as "3/unlimited"; null until it is known. */
  usage: string | null;
}

/** The user's Veyra Cloud account and selected model. */
export class CloudAccount {
  readonly state = createStore<CloudAccountState>(() => ({
    isReady: false,
    settings: DEFAULT_INFERENCE_SETTINGS,
    user: null,
    usage: null,
  }));

  async init(): Promise<void> {
    try {
      const [settings = DEFAULT_INFERENCE_SETTINGS] = await UserSettingsService.getInferenceSettings(null);
      this.state.setState({ settings });
      await this.showUser();
      if (this.state.getState().user) await this.readUsage();
    } catch (error) {
      tellError(error);
      // The session may have ended.
      await this.showUser().catch(console.warn);
    } finally {
      this.state.setState({ isReady: true });
    }
  }

  /** Returns false if the user has closed the window, or has been told why the sign-in failed. */
  async onLogin(): Promise<boolean> {
    try {
      return (await phone.signIn.signIn({ scope: SCOPE, audience: VEYRA_API_URL })) !== null;
    } catch (error) {
      tell('Error', 'The sign-in did not succeed: {{error}}', { error });
      return false;
    }
  }

  async logout(): Promise<void> {
    // The device forgets the session at once, but the service may not answer.
    this.state.setState({ user: null });
    await phone.signIn.signOut().catch(tellError);
  }

  /** Selects a model. From now on, chats use Veyra Cloud. */
  async selectModel({ id, name }: CloudModel): Promise<void> {
    const { settings: before } = this.state.getState();
    // The title of the engine before would name a server that no longer answers.
    const settings: InferenceSettings = { ...before, type: 'veyra-cloud', title: name, modelPath: id, apiModel: name };
    await showAndStore(this.state, { settings }, () => UserSettingsService.saveInferenceSettings(settings));
  }

  /** Opens the user's mail app with a prepared request. */
  async handleRequestDeleteAccount(): Promise<void> {
    const email = this.state.getState().user?.email ?? '';
    const subject = `Requesting account deletion - ${email}`;
    const body = `I am requesting to delete my Veyra Cloud account identified by my email address: ${email}. Please delete my account and all associated data. Thank you.`;
    const query = `subject=${encodeURIComponent(subject)}&body=${encodeURIComponent(body)}`;
    await openAddress(`mailto:${SUPPORT_EMAIL}?${query}`);
  }

  /** Doesn't ask the sign-in service, which may be out of reach. */
  private async showUser(): Promise<void> {
    const isSignedIn = await phone.signIn.hasValidCredentials();
    this.state.setState({ user: isSignedIn ? await phone.signIn.currentUser() : null, isReady: true });
  }

  private async readUsage(): Promise<void> {
    const usage = await askCloud<{ num_imgs_generated_last_month: number; max_img_generations_per_month: number }>({
      path: '/profile/info',
      describeRefusal: (answer) => t('Failed to load user data: {{answer}}', { answer }),
    });
    const { num_imgs_generated_last_month: imagesUsed, max_img_generations_per_month: limit } = usage;
    this.state.setState({ usage: `${imagesUsed}/${limit > HIGHEST_LIMIT ? 'unlimited' : limit}` });
  }
}
