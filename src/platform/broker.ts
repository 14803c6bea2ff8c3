/** Opens a client of the MQTT library, which is loaded when the app first wants to connect. */
import type { IClientOptions, MqttClient } from 'mqtt';

export async function connectBroker(url: string, options: IClientOptions): Promise<MqttClient> {
  const { connect } = await import('mqtt');
  return connect(url, options);
}
