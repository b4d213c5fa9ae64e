import { Children } from 'react';
import { Text, type TextProps } from './Text.tsx';
import { useTranslation } from './Translation.tsx';

/** Text that shows its content in the user's language. Texts with parameters are translated by the caller. */
export function LocalisedText({ children, ...rest }: TextProps) {
  const { t } = useTranslation();
  if (children === undefined || children === null) return null;
  const localise = <T,>(child: T) => (typeof child === 'string' ? t(child) : child);
  return <Text {...rest}>{Array.isArray(children) ? Children.map(children, localise) : localise(children)}</Text>;
}
