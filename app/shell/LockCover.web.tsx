import { useEffect, useLayoutEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { StyleSheet, View } from 'react-native';
import { coverPage } from '../../phone/page/dialogs/coverPage.ts';
import { HEIGHTS } from '../../phone/page/dialogs/HEIGHTS.ts';
import { overlays } from '../../phone/page/dialogs/overlay.tsx';
import { t } from '../i18n/translation.ts';
import { silenceAll } from '../services/voice/audioFocus.ts';
import { giveFocus, giveFocusWithin } from './focus.web.ts';
import { LockView } from './LockView.tsx';

interface Props {
  /** Then notices show above it, without their texts, so that an alarm can be stopped. */
  isLocked: boolean;
  /** Then the back button does nothing, as it would reach them. */
  isOverScreens: boolean;
  /** Missing while the browser is asking. */
  onUnlock: (() => void) | undefined;
}

/** Lies over the app, the assistant and all dialogs. They stay as they are, but can't be read or used. */
export function LockCover({ isLocked, isOverScreens, onUnlock }: Props) {
  const [place] = useState(() => document.createElement('div'));
  useLayoutEffect(() => coverApp(place, isLocked), [place, isLocked]);
  // Nobody is spoken to or listened to.
  useEffect(() => (isLocked ? silenceAll() : undefined), [isLocked]);
  const canUnlock = onUnlock !== undefined;
  // Otherwise nothing tells screen readers that the app is covered.
  useEffect(() => {
    if (canUnlock) giveFocusWithin(place);
  }, [place, canUnlock]);
  return createPortal(
    // The back button doesn't leave the page while a modal dialog is open.
    <View
      role="dialog"
      aria-modal={isOverScreens || !onUnlock}
      aria-label={t('Veyra is locked')}
      style={[styles.cover, { zIndex: heightOf(isLocked) }]}
    >
      <LockView onUnlock={onUnlock} />
    </View>,
    place,
  );
}

const heightOf = (isLocked: boolean) => (isLocked ? HEIGHTS.lock : HEIGHTS.lockCheck);

/** Returns a function that uncovers it. */
function coverApp(place: HTMLElement, isLocked: boolean): () => void {
  const focused = document.activeElement as HTMLElement | null;
  document.body.append(place);
  const uncover = coverPage(place, heightOf(isLocked), isLocked ? overlays : undefined);
  return () => {
    uncover();
    place.remove();
    if (focused) giveFocus(focused);
  };
}

const styles = StyleSheet.create({
  cover: { position: 'fixed', inset: 0 } as object,
});
