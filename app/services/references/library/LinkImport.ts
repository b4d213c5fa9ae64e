import { createStore } from 'zustand/vanilla';
import { phone } from '../../../../phone/ports/phone.ts';
import { CACHES } from '../../../config/folders.ts';
import { t } from '../../../i18n/translation.ts';
import { tell, translateError } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { askReader } from '../reading/askReader.ts';
import type { ReferenceLibrary } from './ReferenceLibrary.ts';

/** End of the error for an address of a file, such as a PDF. */
const FILE_ERROR = 'gives a file, not a page';
const FILE_HELP = 'This address leads to a file, not to a page. Download the file, then press "Add Document".';

/** Adds the text of a web page as a document. */
export class LinkImport {
  readonly state = createStore(() => ({ isOpen: false, link: '', stripHtml: true }));

  constructor(private readonly library: ReferenceLibrary) {}

  async addLink(): Promise<void> {
    const { link: typed, stripHtml } = this.state.getState();
    const link = typed.trim();
    if (!/^http/i.test(link)) {
      const message = 'Please enter a valid webpage link that starts with http or https';
      tell('Error', message);
      return;
    }
    this.state.setState({ isOpen: false });
    await this.library.whileBusy('Extracting text from the webpage...', async (signal) => {
      const html = await phone.pages.read(link, { signal }).catch((error) => {
        if (signal.aborted) return;
        throw messageOf(error).endsWith(FILE_ERROR) ? new Error(t(FILE_HELP)) : error;
      });
      if (html === undefined) return;
      const { name, content } = await askReader('readWebPage', { html, link, stripHtml });
      if (!content) throw new Error('Unable to obtain content found the webpage');
      const path = `${CACHES}/${name}.html`;
      await phone.files.writeText(path, content).catch((error) => {
        throw new Error(t('Failed to save html: {{error}}', { error: translateError(error) }));
      });
      await this.library.addDocument(path, `${name}.html`);
      this.state.setState({ link: '' });
    });
  }
}
