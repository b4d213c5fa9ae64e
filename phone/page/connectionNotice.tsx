import { StyleSheet, Text, View } from 'react-native';
import { type ConnectionState, connection } from './connection.ts';
import { colour, float, radius, space, type } from './dialogs/dialogTheme.ts';
import { type Overlay, overlay } from './dialogs/overlay.tsx';
import { Button } from './dialogs/Pressable.tsx';

/** A restart of the device is over before anybody needs to know. */
const NOTICE_AFTER_MS = 700;

/** Says so while the device is away, and when this page is no longer the app. */
export function watchConnection(): void {
  let shown: Overlay | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const show = (state: ConnectionState) => {
    shown?.close();
    shown = undefined;
    if (state === 'lost') shown = overlay(<LostNotice />);
    if (state === 'refused') shown = overlay(<Stopped title="This page has no key" text={NO_KEY} />);
    if (state === 'replaced') shown = overlay(<Stopped title="Veyra is open in another window" text={MOVED} again />);
  };
  const look = (state: ConnectionState) => {
    clearTimeout(timer);
    timer = setTimeout(() => show(state), state === 'lost' ? NOTICE_AFTER_MS : 0);
  };
  connection.on('change', look);
  look(connection.state);
}

const NO_KEY = 'Open the address that Veyra printed when it started.';
const MOVED = 'Only one window at a time can be the phone.';

function LostNotice() {
  return (
    <View style={styles.place}>
      <View style={styles.notice} role="status">
        <Text style={type.strong}>The phone does not answer. Trying again…</Text>
      </View>
    </View>
  );
}

function Stopped({ title, text, again }: { title: string; text: string; again?: boolean }) {
  return (
    <View style={styles.cover} role="alert">
      <Text style={[type.dialog, styles.centred]}>{title}</Text>
      <Text style={[type.note, styles.centred]}>{text}</Text>
      {again ? (
        <View style={styles.button}>
          <Button label="Use It Here" kind="main" onPress={() => location.reload()} />
        </View>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  place: {
    position: 'fixed',
    top: 'calc(12px + env(safe-area-inset-top))',
    left: space.m,
    right: space.m,
    zIndex: 20_000,
    alignItems: 'center',
    pointerEvents: 'none',
  } as object,
  notice: {
    paddingVertical: space.m,
    paddingHorizontal: space.xl,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.danger,
    backgroundColor: 'rgba(30, 32, 36, 0.95)',
    ...float,
  },
  cover: {
    position: 'fixed',
    inset: 0,
    zIndex: 20_000,
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.m,
    padding: space.xl,
    backgroundColor: colour.background,
  } as object,
  centred: { textAlign: 'center' },
  button: { flexDirection: 'row', width: 200, marginTop: space.l },
});
