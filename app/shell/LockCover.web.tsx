import { useLayoutEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { StyleSheet, View } from 'react-native';
import { coverPage } from '../../phone/page/dialogs/coverPage.ts';
import { t } from '../i18n/translation.ts';
import { giveFocus } from './focus.web.ts';
import { LockView } from './LockView.tsx';

const ABOVE_ALL = 15_000;

/** Lies over the app, the assistant and all dialogs. They stay as they are, but can't be read or used. */
export function LockCover() {
  const [place] = useState(() => document.createElement('div'));
  useLayoutEffect(() => coverApp(place), [place]);
  return createPortal(
    <View role="dialog" aria-modal aria-label={t('Veyra is locked')} style={styles.cover}>
      <LockView />
    </View>,
    place,
  );
}

/** Returns a function that uncovers it. */
function coverApp(place: HTMLElement): () => void {
  const focused = document.activeElement as HTMLElement | null;
  document.body.append(place);
  const uncover = coverPage(place, ABOVE_ALL);
  return () => {
    uncover();
    place.remove();
    if (focused) giveFocus(focused);
  };
}

const styles = StyleSheet.create({
  cover: { position: 'fixed', inset: 0, zIndex: ABOVE_ALL } as object,
});
