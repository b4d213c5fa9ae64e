import { act, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { ChatSession } from '../../services/chat/session/ChatSession.ts';
import { ChatActions } from './ChatActions.tsx';
import { ChatView } from './ChatView.ts';

test('a picture can be chosen as soon as the engine is ready', () => {
  const store = createStore(() => ({ phase: 'loading' }));
  const attach = vi.fn(async () => false);
  const view = new ChatView({ store, attach } as unknown as ChatSession);
  view.show({ kind: 'actions' });
  render(<ChatActions view={view} />);
  const isReady = () => screen.getByRole('button', { name: 'Image' }).getAttribute('aria-disabled') !== 'true';
  expect(isReady()).toBe(false);
  act(() => store.setState({ phase: "user's turn" }));
  expect(isReady()).toBe(true);
});
