import { useLayoutEffect } from 'react';

/** On a large screen the app runs in a frame: it fills the window meanwhile. What lies below keeps its size and place. */
export function useWholeWindow(isWanted: boolean): void {
  useLayoutEffect(() => {
    const frame = window.frameElement;
    const root = document.getElementById('root');
    if (!isWanted || !frame || !root) return;
    const { clientWidth, clientHeight } = root;
    Object.assign(root.style, { width: `${clientWidth}px`, height: `${clientHeight}px` });
    frame.classList.add('whole');
    return () => {
      frame.classList.remove('whole');
      Object.assign(root.style, { width: '', height: '' });
    };
  }, [isWanted]);
}
