import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { SUPPORT_EMAIL, VEYRA_API_URL } from '../../config/services.ts';
import { t } from '../../i18n/translation.ts';
import type { CloudModel } from '../../models/cloudModels.ts';
import { DEFAULT_INFERENCE_SETTINGS, type InferenceSettings } from '../../models/User.ts';
import { errorMessageIn } from '../chat/replies/cloudRequest.ts';
import { openAddress } from '../links/openAddress.ts';
import { showAndStore } from '../settings/showAndStore.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { tell, tellError } from '../utils/alerts.ts';
import { Refusal, withAccount } from './withAccount.ts';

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
      const credentials = await phone.signIn.getCredentials();
      if (!credentials) return;
      this.state.setState({ user: await phone.signIn.currentUser(), isReady: true });
      await withAccount((accessToken) => this.readUsage(accessToken));
    } catch (error) {
      tellError(error);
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
    await phone.signIn.signOut().catch((error) => console.warn('The sign-out failed:', error));
  }

  /** Selects a model. From now on, chats use Veyra Cloud. */
  async selectModel({ id, name }: CloudModel): Promise<void> {
    const { settings: before } = this.state.getState();
    const settings: InferenceSettings = { ...before, type: 'veyra-cloud', modelPath: id, apiModel: name };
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

  private async readUsage(accessToken: string): Promise<void> {
    const { status, body } = await phone.http.request({
      url: `${VEYRA_API_URL}/profile/info`,
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${accessToken}` },
    });
    if (status !== 200) {
      throw new Refusal(status, t('Failed to load user data: {{answer}}', { answer: errorMessageIn(body) }));
    }
    const { num_imgs_generated_last_month: imagesUsed, max_img_generations_per_month: limit } = JSON.parse(body);
    this.state.setState({ usage: `${imagesUsed}/${limit > HIGHEST_LIMIT ? 'unlimited' : limit}` });
  }
}
