import { colour } from '../../../design/theme.ts';
import type { Quality } from '../../services/references/library/ReferenceListItem.ts';

/** Texts for the quality of a document, and how to improve it. */
export const QUALITIES: Record<Quality, { label: string; badge: string; shade: string; text: string }> = {
  poor: {
    label: 'Poor',
    badge: 'POOR',
    shade: colour.deletion,
    text: 'Basic document chunking; keyword search only. Create text embeddings to improve understanding.',
  },
  basic: {
    label: 'Basic',
    badge: 'BASIC',
    shade: colour.warning,
    text: 'Created text embeddings; supports a combination of keyword + similarity search. Summarise contents to improve understanding.',
  },
  good: {
    label: 'Good',
    badge: 'GOOD',
    shade: colour.good,
    text: 'Created hierarchical summaries; search in both the original text + summaries.',
  },
};
