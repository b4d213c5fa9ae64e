import { Fragment } from 'react';
import { type StyleProp, StyleSheet, type TextStyle } from 'react-native';
import { Text } from '../../../design/Text.tsx';
import { colour } from '../../../design/theme.ts';
import type { Licence } from '../../config/downloads.ts';
import { t } from '../../i18n/translation.ts';
import { openAddress } from '../../services/links/openAddress.ts';

const NO_BREAK = '\u00a0';

/** Links to the licences of a download. Show them next to the download button. */
export function Licences({ of, style }: { of: readonly Licence[]; style?: StyleProp<TextStyle> }) {
  if (!of.length) return null;
  return (
    <Text as="note" style={[styles.text, style]}>
      {t('By downloading you accept the terms of:')}
      {of.map(({ name, url }) => (
        <Fragment key={url}>
          {'  '}
          <Text as="note" role="link" onPress={() => void openAddress(url)} style={styles.link}>
            {name.replaceAll(' ', NO_BREAK)}
          </Text>
        </Fragment>
      ))}
    </Text>
  );
}

const styles = StyleSheet.create({
  text: { lineHeight: 26 },
  link: { color: colour.hyperlink, textDecorationLine: 'underline' },
});
