import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react';
import type { TranslationTable } from '../../i18n/TRANSLATIONS.ts';
import {
  type AppTextField,
  loadTranslations,
  type Parameters,
  translate,
  translateApp,
} from '../../i18n/translation.ts';
import { useGlobalState } from '../GlobalState.tsx';
import { setPageLanguage } from './pageLanguage.web.ts';

interface Translation {
  /** An interface text in the user's language; `{{name}}` in it takes the parameter of that name. */
  t: (key: string, parameters?: Parameters) => string;
  /** A mini-app's name, tagline or description, by its route. */
  tA: (screen: string, field: AppTextField) => string;
}

const Context = createContext<Translation>({
  t: (key) => key,
  tA: (screen, field) => translateApp(undefined, screen, field),
});

/** Outside the provider every text stays as it is written. */
export const useTranslation = () => useContext(Context);

export function TranslationProvider({ children }: { children: ReactNode }) {
  const { uiLanguage } = useGlobalState().globalState;
  const [table, setTable] = useState<TranslationTable>();
  useEffect(() => {
    let current = true;
    loadTranslations(uiLanguage).then((loaded) => {
      if (!current) return;
      setTable(() => loaded);
      setPageLanguage(loaded ? uiLanguage : 'en');
    }, console.error);
    return () => {
      current = false;
    };
  }, [uiLanguage]);
  const translation = useMemo<Translation>(
    () => ({
      t: (key, parameters) => translate(table, key, parameters),
      tA: (screen, field) => translateApp(table, screen, field),
    }),
    [table],
  );
  return <Context.Provider value={translation}>{children}</Context.Provider>;
}
