import { getExtension } from '../../utils/paths.ts';

/** Of files whose text can be read. */
export const READABLE_KINDS = ['pdf', 'epub', 'docx', 'html', 'txt', 'json'];

/** Some files called ".doc" have the newer format. */
export const isReadable = (uri: string) => ['doc', ...READABLE_KINDS].includes(getExtension(uri).toLowerCase());
