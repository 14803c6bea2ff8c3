/** The editor for all kinds of program. */
import { StyleSheet } from 'react-native';

import { createScreenVariants } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Card, Page } from '../../../widgets/Page';
import { cardPadding } from '../../../widgets/theme';
import { kinds } from '../kinds/kinds';
import { FormLineView } from './FormLineView';
import { ProgramEditor } from './ProgramEditor';

// oxlint-disable react/no-array-index-key -- cards and lines keep their positions
const ProgramEditorView = ({ screen }: { screen: ProgramEditor }) => (
  <Page
    testID="program-editor"
    footer={<Button text={t('SC100019')} busy={screen.saver.busy.state.kaiGuanZheZhao} onPress={() => screen.save()} />}
  >
    {screen.kind.getFormCards(screen.state.program).map((lines, card) => (
      <Card key={card} style={styles.card}>
        {lines.map((line, n) => (
          <FormLineView key={n} screen={screen} line={line} />
        ))}
      </Card>
    ))}
  </Page>
);

const styles = StyleSheet.create({ card: { paddingVertical: cardPadding, gap: cardPadding } });

export default createScreenVariants(ProgramEditor, ProgramEditorView, kinds);
