import type { Picked, PickedFile } from '../../../../phone/ports/documents.ts';
import { CAMERA_MISSING } from '../../../../phone/ports/images.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import { t } from '../../../i18n/translation.ts';
import type { ReferenceDocument } from '../../database/DBReferenceService.ts';
import { isReadable, READABLE_KINDS } from '../../references/reading/readableKinds.ts';
import type { ChatReferences } from '../../subsystems.ts';
import { mayReplace, translateError } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { discardPicked, requirePicture } from '../../utils/pickedImages.ts';
import { attachDocument, cardOf } from './attachedDocuments.ts';
import { canShowPictures, tellLater } from './canShowPictures.ts';
import { discardAttached } from './chatImages.ts';
import { reloadPage } from './MessageEditing.ts';
import { findReferences } from './makeHelpers.ts';
import type { SessionCore } from './SessionCore.ts';
import { storeMetaData } from './storeSession.ts';

const NO_CAMERA =
  'Camera permission is required to take photos. Please grant camera permission in your system settings.';
const NO_REFERENCES =
  'Reference documents are not enabled. Install the References mini-app to enable attaching documents.';

/**
 * Attachments of the next message, and documents of the whole chat. The pickers return true when they are closed, also without
 * a choice.
 */
export class Attaching {
  constructor(private readonly core: SessionCore) {}

  async selectChatImageFromLibrary(): Promise<boolean> {
    if (!(await this.canShow())) return false;
    if (!(await this.mayReplacePicture())) return true;
    await this.takePicture(() => phone.images.pick({ media: 'photos', crop: true }));
    return true;
  }

  async selectChatImageFromCamera(): Promise<boolean> {
    if (!(await this.canShow())) return false;
    if (!(await this.mayReplacePicture())) return true;
    if (!(await phone.permissions.request('camera'))) {
      this.core.alert('Permission denied', NO_CAMERA);
      return false;
    }
    try {
      await this.takePicture(() => phone.images.take({ media: 'photos', crop: true }));
    } catch (error) {
      if (messageOf(error) !== CAMERA_MISSING) throw error;
      this.core.alert('Camera', 'No camera was found.');
    }
    return true;
  }

  async selectFileFromLibrary(): Promise<boolean> {
    const { core } = this;
    if (core.state.phase === 'loading') return false;
    if (!(await this.findReferences())) return false;
    const { attachedFile } = core.state;
    if (attachedFile && !(await mayReplace(attachedFile.name ?? t('File')))) return true;
    try {
      const { cancelled, files } = await phone.documents.pick({ copy: true });
      const [file] = files;
      if (file) await this.takeFile(file);
      else if (!cancelled) throw new Error('No files were selected.');
    } catch (error) {
      core.alert('Error', t('There was an error picking the document: {{error}}', { error: translateError(error) }));
    }
    return true;
  }

  async attachReference(document: ReferenceDocument): Promise<boolean> {
    if (!(await this.findReferences())) return false;
    const { core } = this;
    await attachDocument(core, { id: document.id });
    const others = core.state.interimResults.filter(({ documentId }) => documentId !== document.id);
    core.set({ interimResults: [cardOf(core, document), ...others] });
    return true;
  }

  /** What agents have found goes first. With their cards, the attached documents are taken away. */
  async clearInterimResults(): Promise<void> {
    const { core } = this;
    const { interimResults } = core.state;
    const documents = interimResults.filter(({ documentId }) => documentId);
    const hasFindings = documents.length < interimResults.length;
    core.set({ interimResults: hasFindings ? documents : [] });
    if (hasFindings || !documents.length) return;
    // The others belong to their messages.
    core.params = { ...core.params, attached: core.params.attached?.filter(({ sentAt }) => sentAt) };
    await storeMetaData(core);
    core.forgetPassages();
    await core.untilReplied();
    await reloadPage(core);
  }

  async removeImage(): Promise<void> {
    const { attachedImage } = this.core.state;
    this.core.attach({ image: null });
    if (attachedImage) await discardAttached(attachedImage);
  }

  async removeFile(): Promise<void> {
    const { attachedFile } = this.core.state;
    this.core.attach({ file: null });
    if (attachedFile) await discardPicked(attachedFile.uri);
  }

  /** Without the mini-app the user is led to it. */
  private async findReferences(): Promise<ChatReferences | undefined> {
    const references = await findReferences(this.core);
    if (references) return references;
    await this.core.request({ kind: 'open', screen: 'BrowseAppsScreen', params: { showApp: 'ReferencesAppScreen' } });
    tellLater(this.core, NO_REFERENCES);
    return undefined;
  }

  private async canShow(): Promise<boolean> {
    return this.core.state.phase !== 'loading' && (await canShowPictures(this.core));
  }

  /** A message carries one picture and one document. */
  private async mayReplacePicture(): Promise<boolean> {
    return !this.core.state.attachedImage || mayReplace(t('Image'));
  }

  private async takeFile({ name, uri }: PickedFile): Promise<void> {
    if (!isReadable(uri)) {
      await discardPicked(uri);
      const kinds = READABLE_KINDS.map((kind) => kind.toUpperCase()).join(', ');
      throw new Error(t("Veyra can't read {{name}}. These kinds of files work: {{kinds}}.", { name, kinds }));
    }
    const { attachedFile } = this.core.state;
    this.core.attach({ file: { name, uri } });
    if (attachedFile) await discardPicked(attachedFile.uri);
  }

  private async takePicture(pick: () => Promise<Picked>): Promise<void> {
    const [picture] = (await pick()).files;
    if (!picture) return;
    await requirePicture(picture.uri);
    const { attachedImage } = this.core.state;
    this.core.attach({ image: picture.uri });
    if (attachedImage) await discardAttached(attachedImage);
  }
}
