/*
 * Puts a notice over the app according to the state of the `connection`. Each change goes through
 * `look`, which sets a timer, to `show`, which closes the previous notice and opens the one that
 * fits. A lost device gets a small notice beside the app's content, while the states in which this
 * page may not go on cover the whole page.
 */
import { useLayoutEffect, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from '../../design/Button.tsx';
import { Text } from '../../design/Text.tsx';
import { colour, elevation, radius, space } from '../../design/theme.ts';
import { t } from '../../design/translation.ts';
import { type ConnectionState, connection } from './connection.ts';
import { coverPage } from './dialogs/coverPage.ts';
import { HEIGHTS } from './dialogs/HEIGHTS.ts';
import { Layer } from './dialogs/Layer.tsx';
import { type Overlay, overlay } from './dialogs/overlay.tsx';

/** Shorter interruptions aren't shown, such as a restart of the device. */
const NOTICE_AFTER_MS = 700;

/** Tells the user when the device can't be reached, and when another page has taken over. */
export function watchConnection(): void {
  let shown: Overlay | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const show = (state: ConnectionState) => {
    // At most one notice is open. For "connecting" and "connected" none follows, so this is also
    // how a notice disappears.
    shown?.close();
    shown = undefined;
    if (state === 'lost') shown = overlay(<LostNotice />);
    // No button is needed: the connection keeps trying, and the notice closes once a token fits.
    if (state === 'refused') shown = overlay(<Stopped title={t('This page has no key')} text={t(NO_KEY)} />);
    // The button loads the root path. There `isVisit()` is false, so the stored token is used
    // again.
    if (state === 'visiting') {
      shown = overlay(
        <Stopped title={t('Another page opened Veyra')} text={t(VISIT)} button={t('Continue')} onPress={goOn} />,
      );
    }
    if (state === 'replaced') {
      // A replaced connection doesn't try again by itself. Only a fresh page connects anew.
      const again = () => location.reload();
      shown = overlay(
        <Stopped
          title={t('Veyra is open in another window')}
          text={t(MOVED)}
          button={t('Use It Here')}
          onPress={again}
        />,
      );
    }
  };
  const look = (state: ConnectionState) => {
    // A newer state cancels the one still waiting: if the device is lost and back after 400 ms,
    // the notice for "lost" never appears. Failed retries don't restart the delay, since `change`
    // is raised only for a different state.
    clearTimeout(timer);
    timer = setTimeout(() => show(state), state === 'lost' ? NOTICE_AFTER_MS : 0);
  };
  connection.on('change', look);
  // The listener hears only later changes, so the present state is looked at once here.
  look(connection.state);
}

const NO_KEY = 'Open the address that Veyra printed when it started.';
const VISIT = 'Continue if that was your wish. Otherwise close this window.';
const MOVED = 'Veyra works in one window at a time.';

/** Keeps the URL's query: it may hold a shared text. */
const goOn = () => location.replace(`/${location.search}`);

function LostNotice() {
  return (
    <Layer height={HEIGHTS.connection}>
      <View style={styles.notice} role="status">
        <Text as="strong">{t("Veyra isn't running. Start it with npm start.")}</Text>
      </View>
    </Layer>
  );
}

interface StoppedProps {
  /**
   * Both texts arrive translated; this component doesn't call `t()` on them.
   */
  title: string;
  text: string;
  /** Missing if the user can't continue on this page. */
  button?: string;
  onPress?: () => void;
}

function Stopped({ title, text, button, onPress = () => {} }: StoppedProps) {
  const cover = useRef<View & HTMLElement>(null);
  // Runs once, when the notice appears and before the browser paints it. The returned `uncover`
  // runs when the notice is closed.
  useLayoutEffect(() => {
    if (!cover.current) return;
    const uncover = coverPage(cover.current, HEIGHTS.connection);
    // Lets the keyboard reach the only action at once. Without a button, as for "refused", the
    // focus isn't moved here.
    cover.current.querySelector('button')?.focus();
    return uncover;
  }, []);
  return (
    <Layer height={HEIGHTS.connection}>
      <View ref={cover} style={styles.cover} role="alert">
        <Text as="dialog" style={styles.centred}>
          {title}
        </Text>
        <Text as="note" style={styles.centred}>
          {text}
        </Text>
        {button ? (
          <View style={styles.button}>
            <Button share onPress={onPress}>
              {button}
            </Button>
          </View>
        ) : null}
      </View>
    </Layer>
  );
}

const styles = StyleSheet.create({
  notice: {
    alignSelf: 'center',
    margin: space.m,
    paddingVertical: space.m,
    paddingHorizontal: space.xl,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.danger,
    backgroundColor: colour.page,
    ...elevation.float,
  },
  cover: {
    ...StyleSheet.absoluteFill,
    pointerEvents: 'auto',
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.m,
    padding: space.xl,
    backgroundColor: colour.background,
  },
  centred: { textAlign: 'center' },
  button: { flexDirection: 'row', width: 200, marginTop: space.l },
});
