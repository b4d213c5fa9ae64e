/*
 * Stores a text as a reference document and hands its contents on, either in full or as a summary.
 * A summary needs a text over the threshold and a downloaded embedding model. The document is
 * stored before either is checked, since the digest works from its id.
 */
import { t } from '../../../../i18n/translation.ts';
import { REFERENCES_APP } from '../../../../models/apps/VEYRA_APPS.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { BgeM3EmbeddingService } from '../../../memory/BgeM3EmbeddingService.ts';
import { ReferenceService } from '../../../references/ReferenceService.ts';
import type { Progress } from '../../../subsystems.ts';
import { readWhole } from '../../../utils/numbers.ts';
import { isVisible } from '../../../utils/text.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { textOf } from '../textOf.ts';

const SUMMARY_THRESHOLD = 1024;
const MAX_TITLE_LENGTH = 20;
const SUMMARIES_AT_ONCE = 100_000;
const READS = '{{user}} sent a document, {{char}} reads it.';

export class AddToReferencesTool extends Tool {
  protected readonly errorPrefix = 'AddToReferencesTool';

  protected async run(step: ToolStep): Promise<ToolResult> {
    const { parameters, previous, progress } = step;
    const text = this.requireText(parameters.text, "the 'text' parameter");
    // Text made only of a line break and a no-break space is refused here, before anything is
    // stored.
    if (!isVisible(text)) throw new Error('There is no text to read in it.');
    progress(t('Adding to reference documents...'));
    // A file name wins, then the first line with something visible in it, then the previous
    // output.
    const title = textOf(parameters.fileName).trim() || titleOf(firstLine(text) || textOf(previous.output));
    const documentId = await ReferenceService.addDocumentFromText(title, text);
    const given = readWhole(textOf(parameters.summaryThreshold));
    // A threshold that can't be read as a number gives 1024. The text must be longer than that, so
    // exactly 1024 still goes in whole.
    const isLong = text.length > (Number.isNaN(given) ? SUMMARY_THRESHOLD : given);
    const canDigest = isLong && (await BgeM3EmbeddingService.isModelDownloaded());
    // A digest that gives null or an empty summary falls back to the full text.
    const quoted = (canDigest && (await digest(documentId, step))) || text;
    const output = canDigest
      ? `${READS} The document is a little long, this is the summary of its contents: ${quoted}`
      : `${READS} [Text from document:\n\n${quoted}]`;
    progress(t('Added to reference documents.'), [
      {
        title,
        snippet: t('View in the References mini-app'),
        link: `veyra://app/${REFERENCES_APP.screen}`,
        icon: this.icon,
      },
    ]);
    return { output, documentId, quoted };
  }
}

const firstLine = (text: string) => /\S.*/.exec(text)?.[0].trim() ?? '';

/** The name of a text without one. Doesn't cut within a character. */
const titleOf = (beginning: string) => `${[...beginning].slice(0, MAX_TITLE_LENGTH).join('').trim()}.txt`;

/** Summarises the whole document, which may take minutes. */
async function digest(documentId: number, { context, progress }: ToolStep): Promise<string | null> {
  const isStopped = () => context.abortSignal?.aborted ?? false;
  // After a stop this reports nothing more and returns false to the service that called it.
  const tell: Progress = (text) => {
    if (isStopped()) return false;
    progress(text);
    return true;
  };
  const embeddings = await BgeM3EmbeddingService.createInstance();
  try {
    await ReferenceService.processTextEmbeddings(documentId, embeddings, tell);
  } finally {
    // Frees the model even if the embedding fails, and before the digest rounds start.
    await embeddings.dispose();
  }
  // The work is in the condition: rounds go on until one returns something falsy or the user
  // stops. The summary is asked for in both cases.
  while (!isStopped() && (await ReferenceService.runDigestProcess(documentId, true, tell, SUMMARIES_AT_ONCE)));
  return ReferenceService.getReferenceOverallSummary(documentId);
}
