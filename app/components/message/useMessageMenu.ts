import { useRef, useState } from 'react';
import { Dimensions, type GestureResponderEvent } from 'react-native';
import { hasBrowserMenu } from './browserMenu.web.ts';

/** Height of the menu. */
const HEIGHT = 200;

/** When and where the menu of a message opens. */
export function useMessageMenu() {
  const [menu, setMenu] = useState<{ top: number; visible: boolean }>();
  /** From the first long press on. */
  const [isRevealed, setRevealed] = useState(false);
  const opensUnderFinger = useRef(false);

  const openAt = (place: number) => {
    const lowest = Dimensions.get('window').height - HEIGHT;
    setMenu({ top: Math.max(0, Math.min(place, lowest)), visible: true });
  };
  const reveal = (place: number) => {
    setRevealed(true);
    openAt(place);
  };

  return {
    menu,
    isRevealed,
    openAt,
    close: () => setMenu((open) => open && { ...open, visible: false }),
    /** Props of the area that can be pressed. */
    area: {
      onTouchStart: () => {
        opensUnderFinger.current = false;
      },
      onLongPress: ({ nativeEvent }: GestureResponderEvent) => {
        opensUnderFinger.current = true;
        reveal((nativeEvent.touches?.[0] ?? nativeEvent).pageY);
      },
      // Lifting the finger must not count as a press outside the open menu.
      onTouchEnd: (event: GestureResponderEvent) => {
        if (opensUnderFinger.current) event.preventDefault();
      },
      onContextMenu: (event: Pick<Event, 'defaultPrevented' | 'preventDefault' | 'target'> & { pageY: number }) => {
        // On touch screens the long press opens the menu.
        if (event.defaultPrevented || hasBrowserMenu(event.target)) return;
        event.preventDefault();
        reveal(event.pageY);
      },
    },
  };
}
