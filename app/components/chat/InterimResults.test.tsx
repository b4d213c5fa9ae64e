import { act, render } from '@testing-library/react';
import { AccessibilityInfo } from 'react-native';
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { InterimResult } from '../../services/chat/context/contextSources.ts';
import type { ChatView } from './ChatView.ts';
import { InterimResults } from './InterimResults.tsx';

const card = (title: string, rest: Partial<InterimResult> = {}) => ({ title, snippet: '', icon: '', ...rest });

test('a screen reader hears once what was done or not done, whatever the reply claims', () => {
  const said = vi.spyOn(AccessibilityInfo, 'announceForAccessibility').mockReturnValue(undefined);
  const earlier = card('Earlier');
  const store = createStore(() => ({ interimResults: [earlier] }));
  render(<InterimResults view={{ session: { store } } as unknown as ChatView} />);
  const failed = card('Set Alarm', { snippet: "It wasn't done." });
  const page = card('A page', { link: 'https://example.org' });
  const tea = card('Tea', { snippet: '9:00 AM', note: 'Leave Veyra open until then.' });
  act(() => store.setState({ interimResults: [failed, page, earlier] }));
  act(() => store.setState({ interimResults: [tea, failed, page, earlier] }));
  expect(said.mock.calls).toEqual([["Set Alarm. It wasn't done."], ['Tea. 9:00 AM. Leave Veyra open until then.']]);
});
