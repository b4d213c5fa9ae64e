import { colour, onPicture } from '../theme/theme.ts';
import { Text } from './Text.tsx';
import { useTranslation } from './Translation.tsx';

interface Props {
  /** The sentence up to the number. */
  children: string;
  seconds: number;
}

/** In seconds. */
const SLOW = 60;
const VERY_SLOW = 120;

/** How long a model reads what an editor holds. */
export function LoadingTime({ children, seconds }: Props) {
  const { t } = useTranslation();
  return (
    <Text as="note" style={onPicture}>
      {children}{' '}
      <Text as="strong" style={{ color: colourOf(seconds) }}>
        {`${seconds} ${t('seconds')}`}
      </Text>{' '}
      {t('based on the amount of information you entered for their personality and background.')}
    </Text>
  );
}

function colourOf(seconds: number): string {
  if (seconds > VERY_SLOW) return colour.error;
  return seconds > SLOW ? colour.slow : colour.good;
}
