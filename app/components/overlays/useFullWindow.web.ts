import { useLayoutEffect } from 'react';

/**
 * On large screens the app is shown in a frame. This enlarges the frame to the window, without moving the content
 * below.
 */
export function useFullWindow(isWanted: boolean): void {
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
