import { Children } from 'react';
import { Text, type TextProps } from '../../../design/Text.tsx';
import { t } from '../../i18n/translation.ts';

/** Translates its content. For texts with parameters, use `Text` and `t`. */
export function LocalisedText({ children, ...rest }: TextProps) {
  if (children === undefined || children === null) return null;
  const localise = <T,>(child: T) => (typeof child === 'string' ? t(child) : child);
  return <Text {...rest}>{Array.isArray(children) ? Children.map(children, localise) : localise(children)}</Text>;
}
