<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="en">
<context>
    <name>Tavu.Net/Resources</name>

    <!-- What a listener may call a kind of media: "play the album Blue Harbour" -->
    <message><source>AlbumMediaType</source><translation>album</translation></message>
    <message><source>ArtistMediaType</source><translation>artist</translation></message>
    <message><source>EpisodeMediaType</source><translation>episode</translation></message>
    <message><source>FilmMediaType</source><translation>film</translation></message>
    <message><source>MovieMediaType</source><translation>movie</translation></message>
    <message><source>ShowMediaType</source><translation>show</translation></message>
    <message><source>SongMediaType</source><translation>song</translation></message>
    <message><source>TrackMediaType</source><translation>track</translation></message>
    <message><source>TvShowMediaType</source><translation>TV show</translation></message>
</context>
</TS>
