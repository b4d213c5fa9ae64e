import { act, cleanup, fireEvent, render } from '@testing-library/react';
import { afterEach, expect, test } from 'vitest';
import { FadeInImageBackground } from './FadeInImageBackground.tsx';

afterEach(cleanup);

const show = (source: string) => <FadeInImageBackground source={source} transitionDuration={20} />;
const pictures = (place: HTMLElement) => [...place.querySelectorAll('img')];

test('a picture that returns before the next one has faded in is fully visible', async () => {
  const { container, rerender } = render(show('/a.webp'));
  rerender(show('/b.webp'));
  const before = pictures(container);
  rerender(show('/a.webp'));
  // The browser loads none twice.
  for (const picture of pictures(container)) if (!before.includes(picture)) fireEvent.load(picture);
  await act(() => new Promise((resolve) => setTimeout(resolve, 100)));
  const [left, ...others] = pictures(container);
  expect(others).toEqual([]);
  expect(left?.parentElement?.parentElement?.style.opacity).toBe('1');
});
