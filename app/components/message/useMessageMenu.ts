import { useRef, useState } from 'react';
import { Dimensions, type GestureResponderEvent } from 'react-native';

import { hasBrowserMenu } from './browserMenu.web.ts';

/** The menu needs so much room below its top. */
const HEIGHT = 200;

/** The menu of one message: where it opens, and by what. */
export function useMessageMenu() {
  const [menu, setMenu] = useState<{ top: number; visible: boolean }>();
  /** The first long press shows the action buttons for good. */
  const [isRevealed, setRevealed] = useState(false);
  const opensUnderFinger = useRef(false);

  // A key press has no place.
  const openAt = (top: number) => setMenu({ top: top || HEIGHT, visible: true });
  const reveal = (place: number) => {
    const lowest = Dimensions.get('window').height - HEIGHT;
    setRevealed(true);
    openAt(Math.max(0, Math.min(place, lowest)));
  };

  return {
    menu,
    isRevealed,
    openAt,
    close: () => setMenu((open) => open && { ...open, visible: false }),
    /** For the part of the message that is pressed long. */
    area: {
      onTouchStart: () => {
        opensUnderFinger.current = false;
      },
      onLongPress: ({ nativeEvent }: GestureResponderEvent) => {
        opensUnderFinger.current = true;
        reveal((nativeEvent.touches?.[0] ?? nativeEvent).pageY);
      },
      // The finger leaves the open menu: that is no press beside it.
      onTouchEnd: (event: GestureResponderEvent) => {
        if (opensUnderFinger.current) event.preventDefault();
      },
      onContextMenu: (event: Pick<Event, 'defaultPrevented' | 'preventDefault' | 'target'> & { pageY: number }) => {
        // A finger that rests opens the menu by itself.
        if (event.defaultPrevented || hasBrowserMenu(event.target)) return;
        event.preventDefault();
        reveal(event.pageY);
      },
    },
  };
}
