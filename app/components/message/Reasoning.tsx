import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, onPicture, space } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import { formatTimeMs } from '../../services/utils/dates.ts';
import { LocalisedText } from '../text/LocalisedText.tsx';
import { showFromTop } from './showFromTop.web.ts';

interface Props {
  text: string;
  /** The section is complete. */
  isFinished: boolean;
}

/** The model's reasoning, folded, with the time it took. */
export function Reasoning({ text, isFinished }: Props) {
  const [isOpen, setOpen] = useState(false);
  const duration = useThinkingTime(text, isFinished);
  const area = useRef<View>(null);
  useLayoutEffect(() => {
    if (isOpen) showFromTop(area.current);
  }, [isOpen]);
  return (
    <View ref={area} style={styles.reasoning}>
      {isOpen ? (
        <Text as="note" style={[onPicture, styles.text]}>
          {text}
        </Text>
      ) : null}
      <Press aria-expanded={isOpen} onPress={() => setOpen(!isOpen)} style={styles.line}>
        <Text as="note" style={onPicture}>
          {duration > 0 ? `${t('Thinks for')} ${formatTimeMs(duration)} ` : null}
          <LocalisedText as="note" style={styles.more}>
            {isOpen ? 'Hide' : 'Show reasoning'}
          </LocalisedText>
        </Text>
      </Press>
    </View>
  );
}

/** Milliseconds from the first piece to the latest. 0 for a text that was complete from the start. */
function useThinkingTime(text: string, isFinished: boolean): number {
  const started = useRef(0);
  const [duration, setDuration] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new piece takes the time.
  useEffect(() => {
    if (isFinished) return;
    started.current ||= Date.now();
    setDuration(Date.now() - started.current);
  }, [text, isFinished]);
  return duration;
}

const styles = StyleSheet.create({
  reasoning: { gap: space.xs },
  text: { color: colour.text },
  line: { alignSelf: 'flex-start', minHeight: 28, justifyContent: 'center' },
  more: { textDecorationLine: 'underline', color: colour.text },
});
