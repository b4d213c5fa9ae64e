import { createContext, type ReactNode, useContext, useEffect, useMemo } from 'react';
import {
  type AppTextField,
  findTranslations,
  interfaceLanguage,
  type Translate,
  t,
  translate,
  translateApp,
} from '../../i18n/translation.ts';
import { useGlobalState } from '../GlobalState.tsx';
import { setPageLanguage } from './pageLanguage.web.ts';

interface Translation {
  t: Translate;
  /** A mini-app's name, tagline or description, by its route. */
  tA: (screen: string, field: AppTextField) => string;
}

/** Outside the provider texts follow the language that the screens spoke when they were drawn. */
const Context = createContext<Translation>({
  t,
  tA: (screen, field) => translateApp(findTranslations(interfaceLanguage()), screen, field),
});

export const useTranslation = () => useContext(Context);

export function TranslationProvider({ children }: { children: ReactNode }) {
  const { uiLanguage } = useGlobalState().globalState;
  const table = findTranslations(uiLanguage);
  useEffect(() => setPageLanguage(table ? uiLanguage : 'en'), [table, uiLanguage]);
  const translation = useMemo<Translation>(
    () => ({
      t: (key, parameters) => translate(table, key, parameters),
      tA: (screen, field) => translateApp(table, screen, field),
    }),
    [table],
  );
  return <Context.Provider value={translation}>{children}</Context.Provider>;
}
