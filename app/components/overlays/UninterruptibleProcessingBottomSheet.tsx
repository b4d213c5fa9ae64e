/*
 * Fills the screen with a status and advice while a long operation runs, and offers no way to
 * close it. Mounting the sheet starts a `LongOperationMode`, which holds the device awake, pauses
 * background tasks and starts the dimming timer; unmounting reverses all this. Touches on the body
 * restore the brightness and restart the timer. The owner therefore has to unmount the sheet when
 * the operation ends.
 */
import { useEffect, useState } from 'react';
import { Modal, SafeAreaView, ScrollView, StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '../../../design/Icon.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, noteColours, space } from '../../../design/theme.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { t } from '../../i18n/translation.ts';
import { TaskMgrService } from '../../services/tasks/TaskMgrService.ts';
import { LocalisedText } from '../text/LocalisedText.tsx';
import { useAnnouncedSteps } from '../text/useAnnouncedSteps.ts';

/**
 * The first note tells the user this time as well, so both have to change together.
 */
const DIM_AFTER_MS = 10_000;
const DIMMED = 0.01;
/** Used until the current brightness is known. */
const DEFAULT_BRIGHTNESS = 0.5;

/**
 * The icon also serves as the key of its row, so each note needs a different one.
 */
const notes: [icon: IconName, shade: string, text: string][] = [
  ['ph:moon-fill', noteColours.night, 'Veyra will dim your screen after 10 seconds.'],
  [
    'ph:battery-charging-fill',
    noteColours.power,
    'This operation may take a long time. Best to keep your phone plugged in.',
  ],
  [
    'ph:warning-circle-fill',
    noteColours.warning,
    'If you really need to cancel the operation, please force quit the app. Veyra is designed to recover from such situations.',
  ],
];

/** Covers the screen during an operation that must not be interrupted. */
export function UninterruptibleProcessingBottomSheet({ status }: { status: string }) {
  // One instance for the sheet's whole life, since the timer and the saved brightness have to be
  // the same for starting, waking and ending.
  const [mode] = useState(() => new LongOperationMode());
  // `begin` returns its own cleanup, which React runs at unmounting. A new `status` doesn't
  // restart the mode.
  useEffect(() => mode.begin(), [mode]);
  useAnnouncedSteps(status);
  // The capture phase asks this view before its children, so it notices touches that the scroll
  // view will handle. Returning false declines the touch, and scrolling still works.
  const wakeOnTouch = () => {
    mode.wake();
    return false;
  };
  return (
    <Modal animationType="slide" aria-label={t('Working')}>
      <SafeAreaView style={styles.sheet}>
        <LocalisedText as="heading" role="heading" style={styles.heading}>
          Veyra is performing a long-running operation that cannot be interrupted.
        </LocalisedText>
        <View style={styles.body} onStartShouldSetResponderCapture={wakeOnTouch}>
          <ScrollView contentContainerStyle={styles.content}>
            <Gears />
            <Text style={styles.status}>{t('Status: {{status}}', { status })}</Text>
            {notes.map(([icon, shade, text]) => (
              <View key={icon} style={styles.note}>
                <Icon name={icon} size={26} color={shade} />
                <LocalisedText as="note" style={styles.noteText}>
                  {text}
                </LocalisedText>
              </View>
            ))}
          </ScrollView>
        </View>
      </SafeAreaView>
    </Modal>
  );
}

/** Keeps the device awake, pauses background tasks, and dims the screen after some time. */
class LongOperationMode {
  /**
   * The level to return to after dimming. The default remains if reading it fails.
   */
  private brightness = DEFAULT_BRIGHTNESS;
  private timer: ReturnType<typeof setTimeout> | undefined;

  /** Returns a function that ends it. */
  begin(): () => void {
    const resumeBackgroundTasks = TaskMgrService.pauseBackgroundTasks();
    phone.awake.hold('long-operation').catch(console.error);
    // Requested before the dimming timer starts, because a later reading could return the dimmed
    // level.
    phone.screen.getBrightness().then((now) => {
      this.brightness = now;
    }, console.error);
    this.dimLater();
    return () => {
      // Without this, a pending timer could dim the screen after the sheet has gone.
      clearTimeout(this.timer);
      this.shine(this.brightness);
      phone.awake.release('long-operation').catch(console.error);
      resumeBackgroundTasks();
    };
  }

  /**
   * Each touch postpones the dimming: one after 8 seconds moves it from second 10 to second 18.
   */
  wake(): void {
    this.shine(this.brightness);
    this.dimLater();
  }

  private dimLater(): void {
    // Leaves at most one timer pending. Otherwise an earlier one would still dim the screen too
    // soon after a touch.
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.shine(DIMMED), DIM_AFTER_MS);
  }

  /**
   * A failure is only logged, so the operation goes on at whatever brightness the screen has.
   */
  private shine(level: number): void {
    phone.screen.setBrightness(level).catch(console.error);
  }
}

/**
 * In the box of 150, the large gear spans 0 to 96 and the small one 84 to 150, so they overlap by
 * 12 and seem to mesh. They turn in opposite directions.
 */
const Gears = () => (
  <View style={styles.gears} aria-hidden>
    <View style={[styles.gear, { left: 0, top: 30 }]}>
      <Icon name="ph:gear-fill" size={96} color={colour.primary} />
    </View>
    <View style={[styles.gear, styles.backwards, { right: 0, top: 0 }]}>
      <Icon name="ph:gear-fill" size={66} color={colour.muted} />
    </View>
  </View>
);

/**
 * Both ends show the same angle, so with linear timing the endless repetition has no visible jump.
 */
const turn = (from: string, to: string) => ({
  '0%': { transform: `rotate(${from})` },
  '100%': { transform: `rotate(${to})` },
});

const styles = StyleSheet.create({
  sheet: { flex: 1, backgroundColor: colour.black },
  heading: { fontWeight: '600', textAlign: 'center', marginTop: space.xxl, marginHorizontal: space.xl },
  body: { flex: 1 },
  content: { alignItems: 'center', gap: space.l, paddingHorizontal: space.xl, paddingBottom: space.xxl },
  gears: { width: 150, height: 150, marginVertical: 50 },
  gear: {
    position: 'absolute',
    animationDuration: '6s',
    animationIterationCount: 'infinite',
    animationTimingFunction: 'linear',
    animationKeyframes: turn('0deg', '360deg'),
  },
  backwards: { animationKeyframes: turn('360deg', '0deg') },
  status: { textAlign: 'center', marginBottom: space.l },
  note: { flexDirection: 'row', alignItems: 'center', gap: space.m, alignSelf: 'stretch' },
  noteText: { flex: 1, color: colour.muted },
});
