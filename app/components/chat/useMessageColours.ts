import { useMemo } from 'react';
import type { TextColours } from '../../services/chat/session/ChatSessionState.ts';
import type { MarkdownStyles } from '../Markdown/styles.ts';

/** The user's colours for a speaker; undefined for the default ones. */
export const useMessageColours = ({ body, emphasis }: TextColours): MarkdownStyles | undefined =>
  useMemo(
    () =>
      body || emphasis
        ? { ...(body && { body: { color: body } }), ...(emphasis && { em: { color: emphasis } }) }
        : undefined,
    [body, emphasis],
  );
