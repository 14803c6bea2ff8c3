/** The page of every editor of programs. */
import { StyleSheet } from 'react-native';

import { asScreens } from '../../../navigation/asScreen';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Card, Page } from '../../../widgets/Page';
import { space } from '../../../widgets/theme';
import { kinds } from '../kinds/kinds';
import { Line } from './FormLines';
import { ProgramEditor } from './ProgramEditor';

// oxlint-disable react/no-array-index-key -- a form's cards and lines never move
const ProgramEditorView = ({ screen }: { screen: ProgramEditor }) => (
  <Page
    testID="program-editor"
    fixed={<Button text={t('SC100019')} busy={screen.saving.busy.state.kaiGuanZheZhao} onPress={() => screen.save()} />}
  >
    {screen.kind.form(screen.state.program).map((lines, card) => (
      <Card key={card} style={styles.card}>
        {lines.map((line, n) => (
          <Line key={n} screen={screen} line={line} />
        ))}
      </Card>
    ))}
  </Page>
);

const styles = StyleSheet.create({ card: { paddingVertical: space, gap: space } });

export default asScreens(ProgramEditor, ProgramEditorView, kinds);
