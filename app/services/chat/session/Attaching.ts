import type { Picked } from '../../../../phone/ports/documents.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import type { ReferenceDocument } from '../../database/DBReferenceService.ts';
import type { ChatReferences } from '../../subsystems.ts';
import { messageOf } from '../../utils/errors.ts';
import { requirePicture } from '../../utils/pickedImages.ts';
import { tryDecodeURIComponent } from '../../utils/text.ts';
import { findReferences } from './makeHelpers.ts';
import type { SessionCore } from './SessionCore.ts';

/** The screen below has changed by then. */
const TELL_AFTER_MS = 200;
const NO_CAMERA =
  'Camera permission is required to take photos. Please grant camera permission in your system settings.';
const NO_REFERENCES =
  'Reference documents are not enabled. Install the References mini-app to enable attaching documents.';

/** What the user picks to go with the next message. Each gives true when the choice is over, also without a choice. */
export class Attaching {
  constructor(private readonly core: SessionCore) {}

  async selectChatImageFromLibrary(): Promise<boolean> {
    if (!(await this.canShow(true))) return false;
    await this.takePicture(() => phone.images.pick({ media: 'photos', crop: true }));
    return true;
  }

  async selectChatImageFromCamera(): Promise<boolean> {
    if (!(await this.canShow(this.core.rules.seesPhotos))) return false;
    if (!(await phone.permissions.request('camera'))) {
      this.core.alert('Permission denied', NO_CAMERA);
      return false;
    }
    await this.takePicture(() => phone.images.take({ media: 'photos', crop: true }));
    return true;
  }

  async selectFileFromLibrary(): Promise<boolean> {
    const { core } = this;
    if (core.state.phase === 'loading') return false;
    if (!(await this.findReferences())) return false;
    try {
      const { cancelled, files } = await phone.documents.pick({ copy: true });
      const [file] = files;
      if (file) core.set({ attachedFile: { name: file.name, uri: file.uri } });
      else if (!cancelled) throw new Error('No files were selected.');
    } catch (error) {
      core.alert('Error', `There was an error picking the document: ${messageOf(error)}`);
    }
    return true;
  }

  /** The chat knows this document as long as it is open. */
  async attachReference({ id, originalFilename }: ReferenceDocument): Promise<boolean> {
    const references = await this.findReferences();
    if (!references) return false;
    await references.addLorebook(id);
    const card = {
      title: tryDecodeURIComponent(originalFilename),
      snippet: 'View in the References mini-app',
      link: 'veyra://app/ReferencesAppScreen',
      icon: 'apps/references/icon.webp',
    };
    this.core.set({ interimResults: [card, ...this.core.state.interimResults] });
    return true;
  }

  /** Without the mini-app the user learns where it is. */
  private async findReferences(): Promise<ChatReferences | undefined> {
    const references = await findReferences(this.core);
    if (references) return references;
    await this.core.request({ kind: 'open', screen: 'BrowseAppsScreen', params: { showApp: 'ReferencesAppScreen' } });
    this.tellLater(NO_REFERENCES);
    return undefined;
  }

  /** Whether a picture can go with a message to this engine. `mayDo`: without a vision model, if it sees by itself. */
  private async canShow(mayDo: boolean): Promise<boolean> {
    const { core } = this;
    const { inferenceSettings, phase } = core.state;
    if (phase === 'loading') return false;
    if (inferenceSettings.visionModelPath || (mayDo && core.rules.seesPictures(inferenceSettings))) return true;
    await core.request({ kind: 'open', screen: 'InferenceSettingsScreen' });
    this.tellLater(core.rules.noVision);
    return false;
  }

  private async takePicture(pick: () => Promise<Picked>): Promise<void> {
    const [picture] = (await pick()).files;
    if (!picture) return;
    await requirePicture(picture.uri);
    this.core.set({ attachedImage: picture.uri });
  }

  private tellLater(problem: string): void {
    setTimeout(() => this.core.alert('Error', problem), TELL_AFTER_MS);
  }
}
